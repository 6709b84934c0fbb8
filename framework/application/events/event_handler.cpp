#include "framework/application/events/event_handler.h"

#include "framework/application/events/event_dispatcher.h"

FWEventHandler::~FWEventHandler() { FWEventDispatcher::Forget(this); }
