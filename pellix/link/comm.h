#pragma once

#include "zavuv/exceptions.h"
#include "zavuv/startup.h"

// The layer through which threads and programs talk to each other. Pellix and the network slave both use it.

ZAVUV_EXCEPTION(Comm_ExceptionX, Zavuv::Env_ExceptionX);
ZAVUV_EXCEPTION(Comm_TerminateThreadX, Comm_ExceptionX);
ZAVUV_EXCEPTION(Comm_SharedMemX, Comm_ExceptionX);

// Of the render slave, and of the link to it.
ZAVUV_EXCEPTION(Rs_ExceptionX, Zavuv::Env_ExceptionX);

void Comm_Startup();
void Comm_Shutdown();
using ModuleStartupGuard = Zavuv::InitGuard<Comm_Startup, Comm_Shutdown>;
