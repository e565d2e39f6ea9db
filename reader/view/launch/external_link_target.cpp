#include "reader/view/launch/external_link_target.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "common/ascii_case.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"
#include "platform/program_launcher.h"

namespace reader {
namespace {

std::string AsUtf8(std::string_view text) {
  return platform::IsUtf8(text) ? std::string(text) : platform::ToUtf8(text);
}

// Returns whether the file is a program. On CDs and USB drives, all files are usually marked as executable,
// so the first bytes of the file are checked too.
bool IsProgram(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error) || access(path.c_str(), X_OK) != 0) return false;
  std::string beginning(4, '\0');
  std::ifstream(path, std::ios::binary).read(beginning.data(), std::ssize(beginning));
  return beginning == "\177ELF" || beginning.starts_with("#!");
}

std::string FindInInfobaseFolders(const LinkFolders& folders, std::string_view path) {
  for (const std::string& folder : folders.infobase) {
    // If the infobase's folder is unknown, start from the root folder. Otherwise, relative paths would start
    // from the current working directory.
    std::string found = platform::FindForeignPath(folder.empty() ? "/" : folder, path);
    if (!found.empty()) return found;
  }
  return {};
}

// Replaces a variable at the start of a path and looks for the file. The rest of the path may have been
// written on another system, so differences in case and separators are ignored there. In the folder for which
// the variable stands, they are not ignored.
std::string FindWithVariables(const std::string& text, const LinkFolders& folders) {
  if (text.starts_with("%%")) return FindInInfobaseFolders(folders, "./" + text.substr(2));
  if (text.starts_with("%?")) return platform::FindForeignPath(folders.program, "./" + text.substr(2));
  return {};
}

std::string ConvertArgument(const std::string& argument, const LinkFolders& folders) {
  const bool namesFile = argument.size() > 2;
  const std::string file = namesFile ? FindWithVariables(argument, folders) : "";
  return file.empty() ? ConvertPathVariables(AsUtf8(argument), folders)
                      : std::filesystem::path(file).lexically_normal().string();
}

ExternalLinkTarget Found(ExternalLinkTarget::Kind kind, const std::string& path) {
  return {kind, std::filesystem::absolute(path).lexically_normal(), {}};
}

// Returns the scheme of a URL in lowercase, or an empty string if it has none. A single letter before the
// colon is a drive, not a scheme.
std::string GetScheme(std::string_view address) {
  const std::string scheme = common::ToAsciiLower(address.substr(0, address.find(':')));
  const bool isScheme = scheme.size() > 1 && scheme.size() < address.size() && scheme[0] >= 'a' &&
                        scheme.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789+-.") == scheme.npos;
  return isScheme ? scheme : "";
}

// Returns the path from a URL that names a file, or from a relative URL such as "Form%20A.txt#end".
std::string PathOfFileAddress(std::string_view address) {
  if (!GetScheme(address).empty()) address.remove_prefix(address.find(':') + 1);
  address = address.substr(0, address.find('#'));
  for (const std::string_view host : {"//localhost/", "///"}) {
    if (common::ToAsciiLower(address).starts_with(host)) address.remove_prefix(host.size() - 1);
  }
  if (address.size() > 2 && address[0] == '/' && address[2] == ':') address.remove_prefix(1);
  return platform::DecodePercents(address);
}

// Finds a file that is missing at the full path in a link. Builds store the full path if the infobase isn't
// in the folder of its sources, and so does the dialog for program links if the author selects a file there.
// Returns an empty string if there is no such file.
std::string FindMovedFile(std::string_view path, const LinkFolders& folders) {
  if (!path.starts_with('/') || path.starts_with("//")) return {};
  const auto findInMovedTree = [&](size_t minFolders) {
    for (const std::string& folder : folders.infobase)
      if (std::string found = platform::FindInMovedTree(folder, path, minFolders); !found.empty())
        return found;
    return std::string();
  };
  // The file may be in a neighboring folder that was moved together with the infobase.
  if (std::string found = findInMovedTree(1); !found.empty()) return found;
  // Publishers often copy the linked files to the folder of the infobase. For
  // "/home/ann/book/forms/order.pdf", look for "forms/order.pdf" and then for "order.pdf", for example.
  for (size_t slash = 0; slash != path.npos; slash = path.find('/', slash + 1))
    if (std::string found = FindLinkedFile(path.substr(slash + 1), folders); !found.empty()) return found;
  // Look directly in a folder such as "Documents" last, because the reader may have a different file with the
  // same name there.
  return findInMovedTree(0);
}

}  // namespace

ExternalLinkTarget ResolveProgramLink(std::string_view commandLine, const LinkFolders& folders) {
  // Split the command line before replacing variables. Otherwise, a folder name with blanks or quotation
  // marks would be split into several arguments.
  const std::vector<std::string> words = platform::SplitCommandLine(commandLine);
  if (words.empty() || words[0].empty()) return {};

  const std::string name = ConvertPathVariables(words[0], folders);
  std::string path = FindWithVariables(words[0], folders);
  if (path.empty()) path = FindLinkedFile(name, folders);
  if (path.empty()) path = FindMovedFile(name, folders);
  if (path.empty() && name.find_first_of("/\\") == name.npos) path = platform::FindProgram(name);
  if (path.empty()) return {ExternalLinkTarget::kMissing, name, {}};
  if (!IsProgram(path)) return Found(ExternalLinkTarget::kFile, path);

  ExternalLinkTarget launch = Found(ExternalLinkTarget::kProgram, path);
  for (size_t i = 1; i < words.size(); ++i) launch.arguments.push_back(ConvertArgument(words[i], folders));
  return launch;
}

ExternalLinkTarget ResolveWebLink(std::string_view address, const LinkFolders& folders) {
  address = address.substr(0, address.find_last_not_of(' ') + 1);
  address.remove_prefix(std::min(address.find_first_not_of(' '), address.size()));
  const auto isControl = [](char c) { return static_cast<uint8_t>(c) < ' ' || c == '\x7F'; };
  if (address.empty() || address[0] == '-' || std::ranges::any_of(address, isControl)) return {};

  if (common::ToAsciiLower(address).starts_with("www."))
    return {ExternalLinkTarget::kAddress, "http://" + AsUtf8(address), {}};
  const std::string scheme = GetScheme(address);
  if (scheme == "http" || scheme == "https" || scheme == "ftp" || scheme == "mailto")
    return {ExternalLinkTarget::kAddress, AsUtf8(address), {}};
  if (!scheme.empty() && scheme != "file") return {ExternalLinkTarget::kUnusualAddress, AsUtf8(address), {}};

  const std::string name = PathOfFileAddress(address);
  // Without a scheme, the text may also be an ordinary path, in which "%" and "#" have no special meaning.
  std::string path = scheme.empty() ? FindLinkedFile(address, folders) : "";
  if (path.empty()) path = FindLinkedFile(name, folders);
  if (path.empty() && address != name) path = FindMovedFile(address, folders);
  if (path.empty()) path = FindMovedFile(name, folders);
  return path.empty() ? ExternalLinkTarget{ExternalLinkTarget::kMissing, name, {}}
                      : Found(ExternalLinkTarget::kFile, path);
}

std::string ConvertPathVariables(std::string_view text, const LinkFolders& folders) {
  std::string converted;
  for (size_t i = 0; i < text.size(); ++i) {
    const std::string_view pair = text.substr(i, 2);
    if (pair == "%%" || pair == "%?") {
      converted += pair == "%%" ? folders.infobase.front() : folders.program;
      if (!converted.ends_with('/')) converted += '/';
      ++i;
    } else {
      converted += text[i];
    }
  }
  return converted;
}

std::string FindLinkedFile(std::string_view path, const LinkFolders& folders) {
  if (path.empty()) return {};
  const bool hasDrive = !platform::FindPathComponents(path).drive.empty();
  return FindInInfobaseFolders(folders, hasDrive ? platform::GetFileName(path) : std::string(path));
}

}  // namespace reader
