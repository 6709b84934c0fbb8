#pragma once

#include "slave/server/renderer.h"
#include "slave/server/replies.h"

// Answers any request. Only failures of the connection are thrown.
RCP_Reply RCP_Dispatch(const RCP_Question& question, Rs_Renderer& renderer);
