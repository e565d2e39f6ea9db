// Determines what a program link or a web link would open, without opening it. This code doesn't use any
// windows.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace reader {

struct ExternalLinkTarget {
  enum Kind {
    kRejected,        // empty, or could be mistaken for something else, such as a command-line option
    kMissing,         // `target` is the name that wasn't found
    kProgram,         // a program, which may be started only after the user has confirmed it
    kFile,            // a file to open with `ZrCtrl_OpenFile`
    kAddress,         // a web or email address
    kUnusualAddress,  // an address that may be opened only after the user has confirmed it
  };

  Kind kind = kRejected;
  std::string target;  // a full path or an address
  std::vector<std::string> arguments;

  bool operator==(const ExternalLinkTarget&) const = default;
};

// Folders without a separator at the end.
struct LinkFolders {
  // The folders in which relative paths start. They are searched in this order. For a shadow, these are the
  // folder of its master and its own folder.
  std::vector<std::string> infobase;
  std::string program;
};

ExternalLinkTarget ResolveProgramLink(std::string_view commandLine, const LinkFolders& folders);
ExternalLinkTarget ResolveWebLink(std::string_view address, const LinkFolders& folders);

// Replaces "%%" with the first of the infobase's folders and "%?" with the program's folder, each followed by
// "/".
std::string ConvertPathVariables(std::string_view text, const LinkFolders& folders);

// Returns the file to which a path in a link refers. If a path has a drive, such as "D:\books\law.pdf", only
// its file name is used, and the file is looked for in the infobase's folders. Returns an empty string if
// there is no such file.
std::string FindLinkedFile(std::string_view path, const LinkFolders& folders);

}  // namespace reader
