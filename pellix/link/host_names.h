#pragma once

#include <cstdint>
#include <string>

#include "zavuv/exceptions.h"

// What can go wrong between a master and a slave.
ZAVUV_EXCEPTION(Net_ExceptionX, Zavuv::Env_ExceptionX);  // the system refused, for no reason of those below
ZAVUV_EXCEPTION(Net_InitX, Net_ExceptionX);
ZAVUV_EXCEPTION(Net_DisconnectedX, Net_ExceptionX);  // by the other side
ZAVUV_EXCEPTION(Net_TimeOutX, Net_ExceptionX);
ZAVUV_EXCEPTION(Net_BadStateX, Net_ExceptionX);  // the socket can't do that now
ZAVUV_EXCEPTION(Net_BadNameX, Net_ExceptionX);   // no host has it
ZAVUV_EXCEPTION(Net_AbortedX, Net_ExceptionX);
ZAVUV_EXCEPTION(Net_BindAddressUnavailableX, Net_ExceptionX);  // or the port is in use

// IPv4 addresses are numbers: 10.0.0.1 is 0x0A000001.
uint32_t Net_NameToAddress(const std::string& name);  // or of a dotted text; throws Net_BadNameX
std::string Net_AddressToName(uint32_t address);      // dotted, when it has no name
std::string Net_FormatAddress(uint32_t address);      // dotted
uint32_t Net_GetLocalAddress();                       // by which others find this host, where there is one
