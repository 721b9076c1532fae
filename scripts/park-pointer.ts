// The pointer stays where the last test file left it, and what the next one draws there looks pointed at.
import { userEvent } from 'vitest/browser';

const corner = document.body.appendChild(document.createElement('div'));
corner.style.cssText = 'position: fixed; right: 0; bottom: 0; width: 2px; height: 2px';
await userEvent.hover(corner);
corner.remove();
