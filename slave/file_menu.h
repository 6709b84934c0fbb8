#pragma once

// The one menu, with the port that masters connect to.
void InstallFileMenu();

// Answers whether there is a new one, which counts from the next start.
bool AskSlavePort(const char* prompt);
