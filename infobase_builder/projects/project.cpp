/*
 * Turns a project's stored settings into absolute paths and rearranges its list of sources. The
 * moving functions need `rows` ascending and without duplicates, and return them in that form.
 * Moves to either end and deletions build a complete new order for ATProject_KeepInOrder, while
 * moves by one position swap neighbours.
 */
#include "infobase_builder/projects/project.h"

#include <algorithm>
#include <numeric>

#include "filters/kit/file_and_path_utilities.h"
#include "infobase_builder/base/folder_creation.h"
#include "infobase_builder/base/path_resolution.h"
#include "infobase_builder/base/user_messages.h"
#include "infobase_builder/resources/messages.enu.h"
#include "platform/path.h"

namespace infobase_builder {
namespace {

// Returns the positions that `rows` leaves out. std::set_difference needs sorted input, so `rows`
// must be ascending. With 4 sources, {1, 3} gives {0, 2}.
Rows Others(const tagATPROJECT& project, const Rows& rows) {
  Rows all(project.sources.size()), others;
  std::iota(all.begin(), all.end(), 0);
  std::ranges::set_difference(all, rows, std::back_inserter(others));
  return others;
}

// Moves the sources at `rows` into one block that starts at `at`, which can't exceed the number of
// other sources. With 5 sources, rows {1, 3} and `at` 3, the order becomes {0, 2, 4, 1, 3} and
// `rows` becomes {3, 4}.
void Gather(tagATPROJECT& project, Rows& rows, size_t at) {
  std::vector<size_t> order = Others(project, rows);
  order.insert(order.begin() + at, rows.begin(), rows.end());
  ATProject_KeepInOrder(project, order);
  std::iota(rows.begin(), rows.end(), at);
}

}  // namespace

std::string tagSOURCEFILENODE::GetDisplayName() const {
  return type == kUrl ? path : GetFileStem(path);
}

std::string tagATPROJECT::GetPath(const tagSOURCEFILENODE& source) const {
  return source.type == kUrl ? source.path : JoinPath(directory, source.path);
}

std::string tagATPROJECT::GetInfobase(const std::string& path) const {
  return GetQualifiedPath(path, directory, title, "tav");
}

bool tagATPROJECT::IsSameInfobase(const std::string& infobasePath, const std::string& masterPath) const {
  return !masterPath.empty() &&
         platform::ArePathsEquivalent(GetInfobase(infobasePath), GetMaster(masterPath));
}

std::string tagATPROJECT::GetIntermediate() const {
  return GetQualifiedPath(intermediate, directory, title, "tmf");
}

std::string tagATPROJECT::GetMaster(const std::string& path) const {
  return path.empty() ? "" : GetQualifiedPath(path, directory, GetMessageText(msg::kMaster), "tav");
}

std::string tagATPROJECT::GetValidatorDirectory(const std::string& path) const {
  const std::string folder =
      GetQualifiedDirectory(path.empty() ? GetFileStem(GetInfobase()) : path, directory);
  // A folder without the suffix counts as the parent, and a subfolder named like the suffix
  // without its first character is added.
  return folder.ends_with(kValidatorDirectorySuffix) ? folder
                                                     : JoinPath(folder, kValidatorDirectorySuffix.substr(1));
}

std::string tagATPROJECT::GetLogDirectory() const {
  return GetQualifiedDirectory(logDirectory, directory);
}

std::string GetFreeInfobasePath(const std::string& directory, const std::string& title) {
  std::string path = GetQualifiedPath({}, directory, title, "tav");
  for (int number = 2; PathExists(path); ++number)
    path = GetQualifiedPath({}, directory, title + ' ' + std::to_string(number), "tav");
  return path;
}

std::string ATProject_GetLogFile(const tagATPROJECT& project) {
  const std::string beside = flt::GiveNewExtension(project.GetInfobase(), "log");
  const std::string folder = project.GetLogDirectory();
  return IsDirectory(folder) ? JoinPath(folder, flt::GetPtrToBaseFileName(beside)) : beside;
}

// Ascending rows that already fill the top end at size - 1. So {0, 1} can't move, but {0, 2} can,
// because 2 >= 2.
bool CanMoveSourcesUp(const Rows& rows) {
  return !rows.empty() && rows.back() >= rows.size();
}

// With 5 sources, {3, 4} can't move because 3 + 2 is 5, but {2, 4} can.
bool CanMoveSourcesDown(const tagATPROJECT& project, const Rows& rows) {
  return !rows.empty() && rows.front() + rows.size() < project.sources.size();
}

bool ATProject_Movetotop(tagATPROJECT& project, Rows& rows) {
  if (!CanMoveSourcesUp(rows)) return false;
  Gather(project, rows, 0);
  return true;
}

bool ATProject_Movetobottom(tagATPROJECT& project, Rows& rows) {
  if (!CanMoveSourcesDown(project, rows)) return false;
  Gather(project, rows, project.sources.size() - rows.size());
  return true;
}

bool ATProject_Moveup(tagATPROJECT& project, Rows& rows) {
  if (!CanMoveSourcesUp(rows)) return false;
  // Going from top to bottom, each source swaps with an unselected one, because a selected source
  // directly above has moved away already. {0, 2, 3} becomes {0, 1, 2}.
  for (size_t i = 0; i < rows.size(); ++i) {
    if (rows[i] == i) continue;  // this source and all selected ones before it are already at the top
    std::swap(project.sources[rows[i]], project.sources[rows[i] - 1]);
    --rows[i];
  }
  return true;
}

bool ATProject_Movedown(tagATPROJECT& project, Rows& rows) {
  if (!CanMoveSourcesDown(project, rows)) return false;
  for (size_t i = rows.size(); i-- > 0;) {
    // This source and the selected ones after it already fill the bottom. With 5 sources and rows
    // {2, 4}, 4 + 2 - 1 is 5, so the last one stays, and 2 moves to 3.
    if (rows[i] + rows.size() - i == project.sources.size()) continue;
    std::swap(project.sources[rows[i]], project.sources[rows[i] + 1]);
    ++rows[i];
  }
  return true;
}

void ATProject_DeleteFile(tagATPROJECT& project, const Rows& rows) {
  ATProject_KeepInOrder(project, Others(project, rows));
}

// Each position must be below the number of sources and occur once, because its source is moved
// out and a second use would find only the remains.
void ATProject_KeepInOrder(tagATPROJECT& project, const std::vector<size_t>& newOrder) {
  std::vector<tagSOURCEFILENODE> sources;
  sources.reserve(newOrder.size());
  for (const size_t row : newOrder) sources.push_back(std::move(project.sources[row]));
  project.sources = std::move(sources);
}

std::string FormatSize(uint64_t size) {
  // Divisions round down: 11263 bytes stay "11263B", 11264 become "11KB", and 10001 whole
  // kilobytes become "9MB".
  constexpr uint64_t kKilo = 1024, kMinKilobytes = 11, kMaxKilobytes = 10000;
  if (size / kKilo < kMinKilobytes) return std::to_string(size) + "B";
  if (size / kKilo <= kMaxKilobytes) return std::to_string(size / kKilo) + "KB";
  return std::to_string(size / kKilo / kKilo) + "MB";
}

}  // namespace infobase_builder
