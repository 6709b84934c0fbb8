#pragma once

#include <cstdint>

#include "pellix/link/comm.h"
#include "zavuv/path.h"

// The TCP port of the network slave, by which Pellix finds its link to it too. The file has 6 bytes: its
// version in 32 bits and the port in 16.

ZAVUV_EXCEPTION(Rs_SlavePrefsX, Rs_ExceptionX);  // the file cannot be read, or is of another version

constexpr uint16_t Rs_GetDefaultPort() { return 1616; }
uint16_t GetSlavePort();  // the default one while there is no file

// A Pellix that the slave starts has its port from this variable: the file may hold the next one already.
constexpr char kSlavePortVariable[] = "TARVONA_SLAVE_PORT";
bool IsStartedBySlave();

void SetSlavePort(uint16_t port);

void GetSlavePrefsPath(Zavuv::FS_Path& path);
void ReadSlavePrefs(const Zavuv::FS_Path& path, uint16_t& port);
void WriteSlavePrefs(const Zavuv::FS_Path& path, uint32_t version, uint16_t port);
void CreateSlavePrefsFile(const Zavuv::FS_Path& path);
