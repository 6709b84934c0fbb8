#pragma once

// Around the life of the application object. Without its resource file the program tells so, and quits.
void Win32AppStartup();
void Win32AppShutdown();
