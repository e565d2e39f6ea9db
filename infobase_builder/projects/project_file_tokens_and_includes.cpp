/*
 * Splits the text of project files into items and follows their includes. The token functions
 * shorten the caller's view from the front, so a parser advances by calling them in turn.
 * `Includes` keeps a stack of open files, which supplies the base folder for relative names and
 * reveals files that include themselves.
 */
#include "infobase_builder/projects/project_file_tokens_and_includes.h"

#include <algorithm>

#include "app_framework/documents/file_reading_and_saving.h"
#include "infobase_builder/base/path_resolution.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"

namespace infobase_builder {
namespace {

std::string_view Take(std::string_view& text, size_t count) {
  const std::string_view taken = text.substr(0, count);
  // `count` may be npos, which substr limits to the text's length but remove_prefix doesn't.
  text.remove_prefix(taken.size());
  return taken;
}

bool IsWhite(char character) {
  return kWhiteSpace.find(character) != std::string_view::npos;
}

}  // namespace

void SkipWhiteSpace(std::string_view& text) {
  Take(text, text.find_first_not_of(kWhiteSpace));
}

std::string_view CopyTillEOL(std::string_view& text) {
  return Take(text, text.find_first_of(kLineEnds));
}

std::string_view CopyTillWhiteSpace(std::string_view& text) {
  return Take(text, text.find_first_of(kWhiteSpace));
}

bool IsOption(std::string_view item) {
  if (!item.starts_with('/')) return item.starts_with('-');
  // The size check comes first because the others read the third character. "/T Sales" and
  // "/a.tmf" are options, "/src/a.tmf" is a path.
  return item.size() < 3 || item[1] == '/' || IsWhite(item[1]) || IsWhite(item[2]) ||
         item.find('/', 2) == std::string_view::npos;
}

bool Includes::Read(std::string_view name, const std::function<bool(std::string_view)>& parse) {
  constexpr size_t kMaxDepth = 64, kMaxFiles = 100000;
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  // Failed attempts count too. The total limits files that include many others without deep
  // nesting.
  if (++count_ > kMaxFiles) return false;
  const std::string path = platform::FindForeignPath(GetFolder(), name);
  const auto isThis = [&](const std::string& other) { return platform::ArePathsEquivalent(path, other); };
  if (path.empty() || paths_.size() == kMaxDepth || std::ranges::any_of(paths_, isThis)) return false;
  const std::optional<std::string> bytes = app_framework::ReadWholeFile(path);
  if (!bytes) return false;

  std::string_view text = *bytes;
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  const size_t zero = text.find('\0');
  // The path must be on the stack while `parse` runs, because nested calls of `Read` resolve names
  // against its folder.
  paths_.push_back(JoinPath(GetWorkingFolder(), path));
  const bool parsed = parse(text.substr(0, zero));
  paths_.pop_back();
  // Text before a zero byte has been parsed by now, but the result is still false.
  return parsed && zero == std::string_view::npos;
}

std::string Includes::GetFolder() const {
  return paths_.empty() ? GetWorkingFolder() : platform::GetDir(paths_.back());
}

}  // namespace infobase_builder
