import { startApp } from './ui/start/startApp.ts';

const pages = document.getElementById('pages');
if (pages) void startApp(pages);
