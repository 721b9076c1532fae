import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({ root: 'gallery', plugins: [react()], server: { open: !process.env.CI } });
