#include "infobase_builder/base/path_resolution.h"

#include <algorithm>
#include <filesystem>

#include "filters/kit/file_and_path_utilities.h"
#include "platform/code_page.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

namespace fs = std::filesystem;

// Names and extensions that start with one of these characters are patterns such as "*", so they are treated
// as missing.
bool IsMissing(std::string_view part) {
  return part.empty() || std::string_view("*?:<>|").find(part.front()) != std::string_view::npos;
}

std::string NameFromTitle(std::string_view title) {
  std::string name = platform::ToUtf8(title);
  std::ranges::replace_if(
      name, [](char c) { return c == '/' || c == '\\'; }, '_');
  return name;
}

}  // namespace

std::string GetWorkingFolder() {
  std::error_code error;
  const fs::path folder = fs::current_path(error);
  return error ? "/" : folder.string();
}

bool IsDirectory(const std::string& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

bool PathExists(const std::string& path) {
  std::error_code error;
  return fs::exists(path, error);
}

std::string JoinPath(const std::string& base, std::string_view path) {
  const std::string native = platform::ToNativePath(path);
  if (native.starts_with('/') || base.empty()) return native;
  return base + (base.ends_with('/') ? "" : "/") + native;
}

std::string GetFileStem(std::string_view path) {
  const std::string_view name = flt::GetPtrToBaseFileName(path);
  const size_t dot = name.rfind('.');
  return std::string(dot == 0 ? name : name.substr(0, dot));
}

std::string GetQualifiedDirectory(std::string_view path, const std::string& base) {
  std::string full = JoinPath(base, path);
  while (full.size() > 1 && (full.ends_with('/') || full.ends_with("/."))) full.pop_back();
  return full;
}

std::string GetQualifiedPath(std::string_view path, const std::string& base, std::string_view defaultName,
                             std::string_view defaultExtension) {
  const std::string full = JoinPath(base, path);
  const std::string_view file = flt::GetPtrToBaseFileName(full);
  const size_t dot = file.rfind('.');
  std::string name(file.substr(0, dot));
  std::string extension(dot == std::string_view::npos ? "" : file.substr(dot + 1));
  if (IsMissing(name)) name = NameFromTitle(defaultName);
  if (IsMissing(extension)) extension = GetQualifiedExtension(defaultExtension);
  return full.substr(0, full.size() - file.size()) + name + (extension.empty() ? "" : ".") + extension;
}

std::string GetQualifiedExtension(std::string_view extension) {
  return std::string(extension.substr(0, extension.find_first_of("/\\:*?<>|.;")));
}

std::string GiveNewExtension(std::string_view path, std::string_view extension) {
  constexpr size_t kMaxCharacters = 3;
  extension.remove_prefix(std::min(extension.find_first_not_of('.'), extension.size()));
  return flt::GiveNewExtension(path, extension.substr(0, kMaxCharacters));
}

}  // namespace infobase_builder
