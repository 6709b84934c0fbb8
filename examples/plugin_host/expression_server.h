#pragma once

#include "engine/plugins/protocol/service_protocol.h"

// A stand-in for the expression server that modelling programs bring along. It runs statements like
// "X = r * cos(2 * pi * U) ^ 2" with the variables of a context.
namespace plugin_host {

plugin_protocol::ServiceRecord& ExpressionServerRecord();  // for the chain of services

}  // namespace plugin_host
