#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "zavuv/path.h"
#include "zavuv/startup.h"

// The store of a master's jobs, beside its program. A job's folder is named for the job: a base name, and 14
// digits for the local time of its start. While it is put together it is called "Temp_" and the base name.
//
//   Tarvona Jobs/Shot120240131235959/Tarvona_temp.tvk                     job_ticket.h
//                                   /Control Files/PellixTemp0000012.pxq  to render frame 12
//                                   /Output/Frame0000012.img              the picture of it
//                                   /Output/ExtraOut, /Output/ExtraLoc    what else was rendered
//
// All that takes a job's name throws FS_BadPathNameX for one that can't name a folder in the store.

// The files get their extensions only between these two, and pictures only where 'ZqDI' is registered.
void Jf_StartUp();
void Jf_ShutDown();
using Jf_StartupGuard = Zavuv::InitGuard<Jf_StartUp, Jf_ShutDown>;

Zavuv::FS_Path Jf_GetJobsFolder();

// ---- A job that has started ----

Zavuv::FS_Path Jf_GetJobFolder(std::string_view job);
Zavuv::FS_Path Jf_GetTicketPath(std::string_view job);
Zavuv::FS_Path Jf_GetControlFolder(std::string_view job);
Zavuv::FS_Path Jf_GetControlPath(std::string_view job, uint32_t frame);
Zavuv::FS_Path Jf_GetOutputFolder(std::string_view job);
Zavuv::FS_Path Jf_GetFramePath(std::string_view job, uint32_t frame);
Zavuv::FS_Path Jf_GetExtraOutFolder(std::string_view job);
Zavuv::FS_Path Jf_GetExtraLocFolder(std::string_view job);

bool Jf_IsJobName(std::string_view name);  // of a folder in the store that has a ticket
std::string Jf_GetJobBaseName(std::string_view job);
std::string Jf_GetJobTimeStamp(std::string_view job);

// ---- One that is put together, by its base name ----

Zavuv::FS_Path Jf_GetTempJobFolder(std::string_view name);
Zavuv::FS_Path Jf_GetTempTicketPath(std::string_view name);
Zavuv::FS_Path Jf_GetTempControlFolder(std::string_view name);
Zavuv::FS_Path Jf_GetTempControlPath(uint32_t frame, std::string_view name);

// ---- Files of a frame. Only names that are such have a number ----

std::string Jf_MakeControlName(uint32_t frame);
bool Jf_IsControlName(std::string_view name);  // with its extension or without
uint32_t Jf_GetControlFrame(std::string_view name);

std::string Jf_MakeFrameName(uint32_t frame);
bool Jf_IsFrameName(std::string_view name);  // without an extension
uint32_t Jf_GetFrameNumber(std::string_view name);
