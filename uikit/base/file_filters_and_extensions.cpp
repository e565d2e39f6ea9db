#include "uikit/base/file_filters_and_extensions.h"

#include <algorithm>
#include <filesystem>

#include "common/ascii_case.h"
#include "platform/code_page.h"

namespace uikit {
namespace {

constexpr char kSeparators[] = "/\\";
constexpr size_t kNone = std::string_view::npos;

// Removes the beginning of `text`, up to and including the first character that is in `ends`. Returns the
// removed text without that character.
std::string_view TakeUntil(std::string_view* text, const char* ends) {
  const std::string_view taken = text->substr(0, text->find_first_of(ends));
  text->remove_prefix(std::min(taken.size() + 1, text->size()));
  return taken;
}

std::string_view LastPart(std::string_view path) {
  return path.substr(path.find_last_of(kSeparators) + 1);
}

size_t CountCharacters(std::string_view text) {
  size_t count = 0;
  for (; !text.empty(); ++count) platform::ReadUtf8Character(text);
  return count;
}

// Returns the length of the root: the first directory ("/home"), a server with its share, or the host of a
// URL.
size_t RootLength(std::string_view path) {
  auto behindStep = [&](size_t from) {
    return path.find_first_of(kSeparators, path.find_first_not_of(kSeparators, from));
  };
  if (path.starts_with("\\\\")) return behindStep(behindStep(0));
  if (path.size() > 2 && path.substr(1, 2) == ":\\") return behindStep(2);
  if (const size_t scheme = path.find("://"); scheme != kNone && scheme < path.find('/')) {
    return path.find_first_of("/:", path.find_first_not_of('/', scheme + 1));
  }
  return behindStep(0);
}

}  // namespace

std::vector<FileDialogFilter> ParseFileFilters(std::string_view text) {
  std::vector<FileDialogFilter> filters;
  while (!text.empty()) {
    const std::string_view name = TakeUntil(&text, "|"), patterns = TakeUntil(&text, "|");
    if (name.empty()) break;
    filters.push_back({std::string(name), std::string(patterns)});
  }
  return filters;
}

bool AddExtensions(const Key& typeKey, std::string* patterns) {
  const std::optional<std::string> extensions = typeKey.Read("Extensions");
  if (!extensions) return false;
  for (std::string_view rest = *extensions; !rest.empty();) {
    const std::string_view word = TakeUntil(&rest, " ,;");
    if (!word.empty()) patterns->append(patterns->empty() ? "*." : ";*.").append(word);
  }
  return true;
}

void AddAllExtensions(const Key& typesKey, std::string* patterns) {
  for (const std::string& name : typesKey.GetSubkeyNames()) AddExtensions(typesKey.GetSubkey(name), patterns);
}

void AddAllFilters(const Key& typesKey, std::vector<FileDialogFilter>* filters) {
  for (const std::string& subkey : typesKey.GetSubkeyNames()) {
    const Key type = typesKey.GetSubkey(subkey);
    const std::optional<std::string> name = type.Read("Name");
    std::string patterns;
    if (name && AddExtensions(type, &patterns) && !patterns.empty()) filters->push_back({*name, patterns});
  }
}

bool FixExtension(std::string* path, const std::vector<FileDialogFilter>& filters, size_t filterNumber) {
  if (LastPart(*path).find('.') != kNone || filterNumber < 1 || filterNumber > filters.size()) return false;
  std::string_view patterns = filters[filterNumber - 1].patterns;
  const std::string_view first = TakeUntil(&patterns, ";");
  if (first.size() < 3 || first[2] == '*') return false;
  path->append(first.substr(1));
  return true;
}

size_t FindFilterForFile(std::string_view path, const std::vector<FileDialogFilter>& filters,
                         size_t preferredIndex) {
  const auto names = [&](const FileDialogFilter& filter) {
    for (std::string_view rest = filter.patterns; !rest.empty();) {
      const std::string_view pattern = TakeUntil(&rest, ";");
      const std::string_view ending = pattern.substr(std::min<size_t>(pattern.size(), 1));
      if (ending != ".*" && path.size() > ending.size() &&
          common::EqualIgnoringAsciiCase(path.substr(path.size() - ending.size()), ending))
        return true;
    }
    return false;
  };
  if (preferredIndex < filters.size() && names(filters[preferredIndex])) return preferredIndex;
  const auto other = std::ranges::find_if(filters, names);
  if (other != filters.end()) return static_cast<size_t>(other - filters.begin());
  const bool isWord = path.size() > 4 && common::EqualIgnoringAsciiCase(path.substr(path.size() - 4), ".doc");
  return isWord ? FindFilterForFile("word.rtf", filters, preferredIndex) : preferredIndex;
}

std::string AbbreviateName(std::string_view path, size_t maxLength, bool keepLongName) {
  if (CountCharacters(path) <= maxLength) return std::string(path);
  const std::string_view name = LastPart(path);
  if (CountCharacters(name) > maxLength) return std::string(keepLongName ? name : "");

  const size_t root = RootLength(path);
  for (size_t tail = path.find_first_of(kSeparators, root); tail != kNone;
       tail = path.find_first_of(kSeparators, tail + 1)) {
    const std::string joined =
        std::string(path.substr(0, root)) + path[tail] + "..." + std::string(path.substr(tail));
    if (CountCharacters(joined) <= maxLength) return joined;
  }
  return std::string(name);
}

std::optional<std::string> ResolveShortcutLink(const std::string& path) {
  std::error_code failure;
  if (!std::filesystem::is_symlink(path, failure)) return std::nullopt;
  const std::filesystem::path target = std::filesystem::canonical(path, failure);
  return failure ? std::nullopt : std::optional(target.string());
}

}  // namespace uikit
