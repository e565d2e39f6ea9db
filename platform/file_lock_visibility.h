// Determines who sees the locks on a file. On some network folders, only the computer that has set a lock
// sees it.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

struct FileLockVisibility {
  // Whether everybody who can open the file sees all locks. Users who access the same folder through a
  // network that hides locks are not taken into account.
  bool coversAllUsers = true;
  std::string name;  // identifies the scope; programs that see each other's locks get the same name
};
FileLockVisibility GetFileLockVisibility(const std::string& path);  // the file doesn't need to exist

// Returns whether the folder keeps complete copies of the files and sends changed files to the server later.
// If two people change the same file, only the version that is sent last remains.
bool IsInSyncFolder(const std::string& path);
// Returns whether the folder only caches files that were opened for writing. Other files are read from the
// server piece by piece.
bool CachesOnlyWrittenFiles(const std::string& path);

// For tests: simulates that this process runs on another computer. `machineId` is the number of this
// computer. Computer 0 contains the disk. All others access it through a network folder that hides the locks
// of processes on other computers.
void SetTestMachineId(uint8_t machineId);
// Returns a number that is combined with the offset of each lock. It keeps the locks of different simulated
// computers apart.
uint64_t GetMachineLockOffset();

}  // namespace platform
