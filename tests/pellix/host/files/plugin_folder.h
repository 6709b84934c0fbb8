#pragma once

#include "engine/plugins/protocol/host_interface.h"
#include "tests/support/temporary_folder.h"

// A folder that a plug-in works in.
struct PluginFolder : test_support::TemporaryFolder {
  PluginFolder() {
    std::string_view rest = Path();
    while (true) {
      const size_t slash = rest.find('/');
      Zq_AppendDirectoryName(directory, std::string(rest.substr(0, slash)).c_str());
      if (slash == rest.npos) break;
      rest.remove_prefix(slash + 1);
    }
  }
  ~PluginFolder() { Zq_DestroyDirectoryRef(directory); }

  ZqFile* File(const char* name, uint32_t type = 0, const char* extension = "") const {
    return Zq_MakeFileRef(directory, name, type, extension);
  }

  ZqDirectory* const directory = Zq_MakeDirectoryRef();
};
