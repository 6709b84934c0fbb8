#pragma once

#include "slave/server/replies.h"

// What the master that holds the slave asks of its job's files. They throw whatever goes wrong.
void RCP_HandleQueryFile(const RCP_Question& question, RCP_Reply& reply);
void RCP_HandlePutBlock(const RCP_Question& question, RCP_Reply& reply);
void RCP_HandleGetBlock(const RCP_Question& question, RCP_Reply& reply);
void RCP_HandleExtraOutput(const RCP_Question& question, RCP_Reply& reply);
