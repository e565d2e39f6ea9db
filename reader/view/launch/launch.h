// What a program link or a web link would start. Nothing is started here, and no window is needed.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace reader {

struct LaunchTarget {
  enum Kind {
    kRejected,        // it could be taken for something else than it seems
    kMissing,         // the target is the name that was sought
    kProgram,         // only after a question
    kFile,            // for `ZrCtrl_OpenFile`
    kAddress,         // of the web or of mail
    kUnusualAddress,  // only after a question
  };

  Kind kind = kRejected;
  std::string target;  // a full path, or the address
  std::vector<std::string> arguments;

  bool operator==(const LaunchTarget&) const = default;
};

// Both without a separator at their end.
struct LinkFolders {
  std::string infobase, program;
};

LaunchTarget ResolveProgramLink(std::string_view commandLine, const LinkFolders& folders);
LaunchTarget ResolveWebLink(std::string_view address, const LinkFolders& folders);

// "%%" becomes the infobase's folder and "%?" the program's, each with a "/".
std::string ConvertPathVariables(std::string_view text, const LinkFolders& folders);

// The file that a path in a link means: a relative one lies beside the infobase, and so may one from a drive
// of another system. Empty when there is none.
std::string FindLinkedFile(std::string_view path, const std::string& infobaseFolder);

}  // namespace reader
