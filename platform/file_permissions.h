// Copies access rights from one file to another: the permissions, and the access control list that some files
// have.
#pragma once

#include <string>

namespace platform {

// Gives an open file the permissions and the access list of another file. Nobody gets more rights than they
// have to the other file. The users and groups in the list keep their rights, and so do the owner and the
// group of the other file. If this process runs as root, the file also gets the same owner. If `writersOnly`
// is true, users who can only read the other file get no access. Returns 0 or an `errno` value.
int CopyPermissions(const std::string& sourcePath, int targetDescriptor, bool writersOnly);

}  // namespace platform
