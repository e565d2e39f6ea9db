// Who may read and write a file: its permissions, and the access list that some files have besides.
#pragma once

#include <string>

namespace platform {

// Gives the open file `to` the permissions and the access list of `from`. Nobody gets more rights than he has
// there. Who is on the list keeps them, as do the owner and the group of `from`, and root gives the file to
// that owner. `writersOnly`: who may only read `from` gets none. Returns 0 or an errno.
int CopyPermissions(const std::string& sourcePath, int targetDescriptor, bool writersOnly);

}  // namespace platform
