/*
 * Derives the paths of lock and undo files from the path of an infobase and a mask, and decides
 * which folders may contain them. `ResolveControlFile` accepts a folder if it is that of the
 * infobase or is listed in the settings. Otherwise, it throws an error with the setting that would
 * allow it. `AllowControlFolder` adds such a setting itself, and applies the same two tests first,
 * so that it writes only what is needed.
 */
#include "engine/storage/infobase_file/lock_and_undo_files.h"

#include <algorithm>

#include "common/exception.h"
#include "common/registry_options.h"
#include "engine/storage/infobase_file/page_file_header_layout.h"
#include "language/enu/strings.h"
#include "platform/path.h"

namespace storage {
namespace {

using common::CException;

constexpr char kFolders[] = "Software\\Brixa\\4\\Server\\ControlFolders";

bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}

// Reports whether the path has an extension that is valid for this type of control file. A lock file ends
// with ".LCK", or with ".L" and two digits if the first name was already in use. The path of undo files ends
// with ".???", which stands for their number.
bool IsControlFile(const std::string& path, ControlFile file) {
  // The cast matters where `char` is signed: bytes from 0x80 on, as in UTF-8 names, would be
  // negative and count as control characters.
  if (std::any_of(path.begin(), path.end(), [](char c) { return static_cast<uint8_t>(c) < ' '; }))
    return false;
  std::string extension(platform::FindPathComponents(path).extension);
  if (file == ControlFile::kUndo) return extension == kUndoMask;
  // Lock files may have lowercase extensions: ".l07" becomes ".L07" and is accepted.
  for (char& c : extension)
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
  return extension == kLockMask || (extension.size() == 4 && extension.starts_with(".L") &&
                                    IsDigit(extension[2]) && IsDigit(extension[3]));
}

std::string GetFolder(const std::string& path) {
  const std::string folder = platform::GetDir(path);
  // A bare file name has no folder part, so it stands for the current folder.
  return folder.empty() ? "." : folder;
}

bool IsAllowed(const std::string& folder) {
  std::string name, allowed;
  // Only the value of an entry is compared. Its name may be a number or a path.
  for (common::CRegistryIterator i(common::kBothRoots, kFolders); i.GetName(&name, &allowed); ++i)
    if (!allowed.empty() && platform::ArePathsEquivalent(allowed, folder)) return true;
  return false;
}

bool IsBeside(const std::string& infobase, const std::string& folder) {
  const std::string own = GetFolder(infobase);
  return folder == own || platform::ArePathsEquivalent(folder, own);
}

std::string FullPath(const std::string& path) {
  std::string full;
  return platform::GetFullPath(path, &full) ? full : path;
}

std::string SettingFor(const std::string& folder) {
  std::string line;
  for (const std::string& name : common::MakeOptionKey(kFolders)) line += name + "/";
  // Finds the first unused number, so that the suggested line doesn't replace an existing entry.
  // If 1 and 2 are in use, the line ends with "/3 = " and the folder.
  int number = 1;
  while (common::ReadOption(common::kBothRoots, kFolders, std::to_string(number))) ++number;
  return line + std::to_string(number) + " = " + folder;
}

}  // namespace

std::string MakeControlFilePath(const std::string& infobase, const std::string& mask) {
  const std::string path = platform::TruncateTo8Dot3(infobase);
  platform::PathComponents parts = platform::FindPathComponents(path);
  // Without this, the extension of the infobase would still be part of the path that is merged
  // with the mask.
  parts.extension = {};
  const std::string base = platform::CreatePath(parts);
  return platform::MergePaths({mask, base});
}

std::string ResolveControlFile(const std::string& infobase, const std::string& mask, ControlFile file,
                               ControlFilePurpose purpose) {
  std::string path = MakeControlFilePath(infobase, mask);
  // This comes before the folder check, so even an allowed folder can't be used for a file with a
  // different extension.
  if (!IsControlFile(path, file)) CException::Throw(TAV_FAILED, msg::kStrangeControlFile, {infobase, path});
  const std::string folder = GetFolder(path);
  if (IsBeside(infobase, folder) || IsAllowed(folder)) return path;
  CException::Throw(TAV_FAILED,
                    purpose == ControlFilePurpose::kEditing ? msg::kCannotEditHere : msg::kCannotRecoverHere,
                    {infobase, platform::GetSettingsFolder(platform::SettingsRoot::kUser) + "/user.txt",
                     SettingFor(FullPath(folder))});
}

uint16_t GetUndoFileMark(const std::string& infobase, const std::string& undoFile) {
  // Beside the infobase, only the file name counts, so the mark stays valid if both files are
  // moved together. Elsewhere, the whole path distinguishes infobases that have the same name.
  return HashFileName(IsBeside(infobase, GetFolder(undoFile)) ? platform::GetFileName(infobase) : infobase);
}

void AllowControlFolder(const std::string& infobase, const std::string& mask) {
  const std::string folder = GetFolder(MakeControlFilePath(infobase, mask));
  if (IsBeside(infobase, folder) || IsAllowed(folder)) return;
  const std::string full = FullPath(folder);
  // The full path doesn't depend on the current folder. As it is also the entry's name, writing it
  // again replaces the entry instead of adding another.
  common::WriteOption(common::kUserRoot, kFolders, full, full);
}

}  // namespace storage
