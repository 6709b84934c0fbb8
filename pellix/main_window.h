#pragma once

class Pel_InterfaceRecView;

// The one window of Pellix. It belongs to the application object; its close box only hides it.

void CreateMainWindow();
bool IsMainWindowVisible();
void ShowMainWindow();
void HideMainWindow();

Pel_InterfaceRecView* GetStatisticsView();  // null while there is no window
void RefreshStatistics();                   // if they can be seen; what has changed is on the screen then
