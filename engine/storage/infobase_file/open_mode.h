// How a page file is opened, and what kinds of page files there are.
#pragma once

#include <cstddef>
#include <cstdint>

namespace storage {

constexpr size_t kPageSize = 4096;

enum TAV_OPENTYPE : int32_t {
  kOpenForReading = 0,
  kOpenForEditing = 1,        // several programs may write to the file
  kOpenAsSoleWriter = 2,      // only this program writes; every item lock is granted without being stored
  kOpenWithoutItemLocks = 3,  // like kOpenAsSoleWriter, but only one user of this program may edit
  kOpenForCreating = 4,
};

enum PAGEFILE_TYPE : uint32_t {  // these values are stored in files
  kInfobaseFile = 0,
  kShadowFile = 1,
  kLockFile = 2,
  kLookupFile = 3,
  kUsersFile = 4,
  kRightsFile = 5,
};
constexpr bool IsInfobase(PAGEFILE_TYPE type) {
  return type == kInfobaseFile || type == kShadowFile;
}

}  // namespace storage
