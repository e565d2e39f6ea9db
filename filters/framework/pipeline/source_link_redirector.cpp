#include "filters/framework/pipeline/source_link_redirector.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <utility>

#include "common/ascii_case.h"
#include "filters/kit/style_and_object_name_generator.h"
#include "platform/code_page.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace framework {
namespace {

namespace fs = std::filesystem;

constexpr size_t kMaxName = 127, kMaxFileName = 60;

std::u32string Decode(std::string_view text) {
  constexpr uint32_t kWindows1252 = 1252;
  return platform::Decode(text, platform::IsUtf8(text) ? platform::kUtf8 : kWindows1252);
}

std::string EncodePercents(std::string_view path) {
  constexpr std::string_view kPlain = "/-._~!$&'()*+,;=@", kDigits = "0123456789ABCDEF";
  std::string encoded;
  for (const char c : path) {
    const auto byte = static_cast<uint8_t>(c);
    if ((byte < 0x80 && std::isalnum(byte)) || kPlain.find(c) != kPlain.npos)
      encoded += c;
    else
      encoded += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
  }
  return encoded;
}

// Returns a key by which the paths of files are compared. In many links, the capitalization is different from
// that of the file, or characters that Windows-1252 doesn't contain were replaced.
std::string GetKey(std::string_view path) {
  return fs::path(platform::ToLower(platform::Transliterate(Decode(path)))).lexically_normal();
}

std::string ToName(std::string_view text) {
  return flt::MakeValidName(Decode(text));
}

bool IsWebAddress(std::string_view source) {
  return source.find("://") != source.npos && !source.starts_with("file:");
}

std::string MakeAbsolute(const std::string& path) {
  std::error_code error;
  return fs::absolute(path, error).lexically_normal();
}

struct FileAddress {
  std::string path;
  bool isUrl = false;     // the path is percent-encoded
  bool hasDrive = false;  // `path` is only the name of the file
};

// Returns the path in a link, which may be followed by "#" and a bookmark. Returns nothing if the link
// doesn't lead to a file on this computer. The folder of a path such as "D:\books\law.doc" doesn't exist
// here, so only the name of the file is returned.
std::optional<FileAddress> GetFileAddress(std::string_view address) {
  constexpr std::string_view kScheme = "file:";
  FileAddress file{platform::ToNativePath(address)};
  std::string& path = file.path;
  if (common::ToAsciiLower(path).starts_with(kScheme)) {
    file.isUrl = true;
    path.erase(0, kScheme.size());
    for (const std::string_view host : {"//localhost/", "///"})
      if (path.starts_with(host)) path.erase(0, host.size() - 1);
    if (path.size() > 2 && path[0] == '/' && path[2] == ':') path.erase(0, 1);
  }
  if (path.starts_with("//") || common::ToAsciiLower(path).starts_with("www.")) return std::nullopt;
  const size_t colon = path.find(':');
  if (colon == 1)
    return FileAddress{path.substr(path.find_last_of("/:", path.find('#')) + 1), file.isUrl, true};
  if (colon < path.find_first_of("/#")) return std::nullopt;  // another scheme
  return file;
}

// Calls `tryPath` for each path that the address may contain, until it returns true. A "#" can begin a
// bookmark or be part of the file name, and names may be percent-encoded in all addresses.
template <class TryPath>
void ForEachPath(const FileAddress& file, TryPath tryPath) {
  for (size_t end = file.path.size(); end != 0 && end != file.path.npos;
       end = file.path.rfind('#', end - 1)) {
    const std::string path = file.path.substr(0, end);
    const std::string bookmark = file.path.substr(std::min(end + 1, file.path.size()));
    const std::string decoded = platform::DecodePercents(path);
    if (!file.isUrl && tryPath(path, bookmark)) return;
    if ((file.isUrl || decoded != path) && tryPath(decoded, bookmark)) return;
  }
}

// Returns the name of a bookmark on a web page, or an empty string for the start of the page. The filter for
// web pages adds a checksum to some names.
std::string GetAnchorName(std::string_view destination) {
  constexpr size_t kChecksumLength = 9;  // "~" and eight digits
  const size_t begin = destination.find('#') + 1;
  std::string name(begin > 1 ? destination.substr(begin) : "");
  if (name.size() > kChecksumLength && name[name.size() - kChecksumLength] == '~')
    name.resize(name.size() - kChecksumLength);
  return name;
}

}  // namespace

SourceLinkRedirector::SourceLinkRedirector(const std::vector<Source>& sources, const std::string& output,
                                           bool isInfobase)
    : outputFolder_(fs::path(MakeAbsolute(output)).parent_path()) {
  if (isInfobase && !output.empty()) {
    std::error_code error;
    infobaseFolders_ = {outputFolder_, fs::weakly_canonical(outputFolder_, error)};
  }
  std::set<std::string> names;
  std::map<std::string, size_t> lastCopies;  // the number that was last appended to each name
  for (const Source& source : sources) {
    Target& target = targets_.emplace_back(Target{.source = source});
    const size_t number = targets_.size() - 1;
    const bool isWebAddress = IsWebAddress(source.path);
    if (isWebAddress) {
      AddKey(source.path, number);
    } else {
      target.source.path = MakeAbsolute(source.path);
      AddKey(GetKey(target.source.path), number);
      AddKey(GetKey(platform::GetFileName(target.source.path)), number);
    }
    const std::string start = '#' + ToName(platform::GetFileName(source.path)).substr(0, kMaxFileName);
    target.start = start;
    size_t& lastCopy = lastCopies.try_emplace(platform::ToLower(start), 1).first->second;
    while (!names.insert(platform::ToLower(target.start)).second)
      target.start = start + " (" + std::to_string(++lastCopy) + ')';
  }
}

void SourceLinkRedirector::AddKey(const std::string& key, size_t number) {
  const auto [entry, isNew] = numbers_.try_emplace(key, number);
  if (isNew || entry->second == kAmbiguous) return;
  // The same file can be in the list several times.
  if (targets_[entry->second].source.path != targets_[number].source.path) entry->second = kAmbiguous;
}

void SourceLinkRedirector::BeginSource(size_t number) {
  current_ = number;
  needsStart_ = targets_.size() > 1 && GetCurrentSource().isDocument && !GetCurrentSource().isWebPage;
}

std::string SourceLinkRedirector::TakeStartDestination() {
  if (!std::exchange(needsStart_, false)) return {};
  Target& target = targets_[current_];
  target.destinations[""] = target.start;
  return target.start;
}

std::string SourceLinkRedirector::AddDestination(std::string_view name, const std::string& storedName) {
  Target& target = targets_[current_];
  std::string key = platform::ToLower(name);
  if (target.source.isWebPage) {
    const std::string_view id = name.substr(0, name.find('#', 1)).substr(name.starts_with('#'));
    if (target.pageId.empty()) target.pageId = id;
    if (id != target.pageId) return {};  // a further page that was imported with this one
    key = platform::ToLower(GetAnchorName(name));
  }
  target.destinations.try_emplace(key, storedName);
  const auto second = target.secondNames.extract(key);
  return second ? second.mapped() : "";
}

// Documents in newer formats must be saved as .doc or .rtf before they can be imported, but links to them
// still contain the old names.
SourceLinkRedirector::Target* SourceLinkRedirector::FindTarget(const std::string& key) {
  auto found = numbers_.find(key);
  for (const std::string_view newer : {".docx", ".odt"})
    for (const char* older : {".doc", ".rtf"})
      if (found == numbers_.end() && key.ends_with(newer))
        found = numbers_.find(key.substr(0, key.size() - newer.size()) + older);
  if (found == numbers_.end() || found->second == kAmbiguous) return nullptr;
  Target& target = targets_[found->second];
  return target.source.isDocument ? &target : nullptr;
}

// Returns the destination for a link to a bookmark, or to the start of the source if `bookmark` is empty.
// Links to missing bookmarks in earlier sources lead to the start. Returns nothing if a source couldn't be
// read.
std::optional<std::string> SourceLinkRedirector::FindDestination(Target& target,
                                                                 const std::string& bookmark) const {
  const std::string name = ToName(bookmark), key = platform::ToLower(name);
  const auto number = static_cast<size_t>(&target - targets_.data());
  const bool isRead = number < current_;
  auto found = target.destinations.find(key);
  if (found == target.destinations.end() && isRead) found = target.destinations.find("");
  if (found != target.destinations.end()) return found->second;
  if (isRead || (number == current_ && key.empty())) return std::nullopt;
  if (key.empty() && !target.source.isWebPage) return target.start;
  // If the source doesn't have this bookmark, Brevio goes to the start, so the start needs its second name.
  if (target.source.isWebPage) target.secondNames.try_emplace("", target.start);
  const std::string secondName = key.empty() ? target.start : target.start + '#' + name;
  return target.secondNames.try_emplace(key, secondName.substr(0, kMaxName)).first->second;
}

std::optional<std::string> SourceLinkRedirector::FindDestination(std::string_view address) {
  if (!GetCurrentSource().isDocument) return std::nullopt;
  std::optional<std::string> destination;
  if (IsWebAddress(address)) {
    const size_t end = std::min(address.find('#'), address.size());
    if (Target* const target = FindTarget(std::string(address.substr(0, end))))
      destination = FindDestination(
          *target, platform::DecodePercents(address.substr(std::min(end + 1, address.size()))));
    return destination;
  }
  const std::optional<FileAddress> file = GetFileAddress(address);
  if (!file) return std::nullopt;
  // The path and the folder can have different encodings, so their keys are combined.
  const std::string folder = GetKey(fs::path(GetCurrentSource().path).parent_path().native()) + '/';
  ForEachPath(*file, [&](const std::string& path, const std::string& bookmark) {
    const bool isComplete = file->hasDrive || path.starts_with('/');
    Target* const target =
        FindTarget(isComplete ? GetKey(path) : fs::path(folder + GetKey(path)).lexically_normal().string());
    if (target) destination = FindDestination(*target, platform::DecodePercents(bookmark));
    return target != nullptr;
  });
  return destination;
}

// Returns the path relative to the infobase's folder, or nothing if the file is elsewhere.
std::optional<std::string> SourceLinkRedirector::MakeRelative(const std::string& path) const {
  for (const std::string& folder : infobaseFolders_) {
    const std::string start = folder.ends_with('/') ? folder : folder + '/';
    if (!path.starts_with(start) || path.size() == start.size()) continue;
    const std::string relative = EncodePercents(path.substr(start.size()));
    // Otherwise, readers' programs would treat these names as web addresses or reject them.
    const bool isAmbiguous = relative[0] == '-' || common::ToAsciiLower(relative).starts_with("www.");
    return isAmbiguous ? "./" + relative : relative;
  }
  return std::nullopt;
}

std::optional<std::string> SourceLinkRedirector::RedirectToFile(std::string_view address) const {
  const std::optional<FileAddress> file = GetFileAddress(address);
  if (!file || file->hasDrive) return std::nullopt;
  const auto append = [](std::string target, const std::string& bookmark) {
    return bookmark.empty() ? target : target + '#' + bookmark;
  };
  if (file->path.starts_with('/')) {
    std::error_code error;
    const bool isWholePath = fs::exists(file->path, error);  // even if the name contains a "#"
    const size_t end = isWholePath ? file->path.size() : std::min(file->path.find('#'), file->path.size());
    const std::string path = file->path.substr(0, end);
    const auto relative =
        MakeRelative(fs::path(file->isUrl ? platform::DecodePercents(path) : path).lexically_normal());
    if (!relative) return std::nullopt;
    return *relative + file->path.substr(end);
  }
  const Source& source = GetCurrentSource();
  const std::string folder = fs::path(source.path).parent_path();
  if (IsWebAddress(source.path) || folder == outputFolder_) return std::nullopt;
  std::optional<std::string> redirected;
  ForEachPath(*file, [&](const std::string& path, const std::string& bookmark) {
    const std::string found = fs::path(platform::FindForeignPath(folder, path)).lexically_normal();
    const bool isNextToOutput = !platform::FindForeignPath(outputFolder_, path).empty();
    if (found.empty() || (isNextToOutput && !source.isDocument)) return isNextToOutput;
    if (const auto relative = MakeRelative(found))
      redirected = append(*relative, bookmark);
    else if (!isNextToOutput)
      redirected = append("file://" + EncodePercents(found), bookmark);
    return true;
  });
  return redirected;
}

std::optional<SourceLinkRedirector::RedirectedLink> SourceLinkRedirector::Redirect(std::string_view address) {
  if (auto destination = FindDestination(address)) return RedirectedLink{true, std::move(*destination)};
  if (auto file = RedirectToFile(address)) return RedirectedLink{false, std::move(*file)};
  return std::nullopt;
}

}  // namespace framework
