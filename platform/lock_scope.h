// How far the locks on a file are seen. Some network folders keep them to the machine that takes them.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

struct LockScope {
  // All who can open the file see each other's locks, unless they reach its folder through a network that
  // hides them.
  bool coversAllUsers = true;
  std::string name;  // the same for all programs that see each other's locks, and for no others
};
LockScope GetLockScope(const std::string& path);  // the file may still be missing

// The file's folder keeps whole copies, and sends those that were changed some time later: of two who write
// one file the last one has it.
bool IsInSyncFolder(const std::string& path);
// The folder keeps no copy of a file that was never open to write, and asks the server for each piece.
bool CachesOnlyWrittenFiles(const std::string& path);

// For tests: from now on this process sees no locks of processes with another number. 0 has the disk, and all
// others reach it through a network folder that hides the locks.
void SetTestMachine(uint8_t id);
uint64_t GetMachineLockOffset();

}  // namespace platform
