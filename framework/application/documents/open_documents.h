#pragma once

#include <string>
#include <vector>

#include "framework/desktop/document_types.h"

// Documents that come from the command line, from other programs of the same user or by dropping files on the
// frame wait here until the application next waits for a message.

using FWDocumentType = desktop::DocumentType;
void FWSetDocumentTypes(std::vector<FWDocumentType> types);  // without any, nothing opens in these ways
bool HasDocumentExtension(const std::string& path);

// A file of another type is passed over; an application may pass over documents too. Standard error tells.
void FWPassOverDocument(const std::string& path, const std::string& reason);
bool FWHasPassedOverDocuments();

// To be asked as a program starts, once its types are set. When it runs already for this user, from the same
// folder, that one gets the documents of the command line, and true tells this one to end.
bool FWHandOverDocuments();

// Whether another program of this name runs for this user; it comes to the front then.
bool Win32CheckSingleInstance(const std::string& windowTitle);

void FWStartOpenRequests();  // other starts of the program can hand over their documents from now on
void FWStopOpenRequests();

void PushOpenDocument(const std::string& path);
void FlushOpenDocumentQueue();  // to the application; the first call adds the command line
