#pragma once

#include "zavuv/startup.h"

// All that the slave is built on, and the types by which files of a job are known.
void Rs_StartUp();
void Rs_ShutDown();
using Rs_StartupGuard = Zavuv::InitGuard<Rs_StartUp, Rs_ShutDown>;
