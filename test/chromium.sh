#!/bin/sh
# Stands in for Chromium in tests: the same browser, with a port for the test beside the program's own pipe.
exec "$TESTED_CHROMIUM" --remote-debugging-port="$TESTED_PORT" \
	--disable-backgrounding-occluded-windows --disable-renderer-backgrounding "$@"
