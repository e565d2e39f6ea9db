// Where an infobase has its lock file and its undo files. It names them itself, and it may come from anybody:
// they lie beside it, or in a folder that the settings allow. Each entry below
// "Software\Brixa\4\Server\ControlFolders" allows one.
#pragma once

#include <string>

namespace storage {

constexpr char kLockMask[] = ".LCK", kUndoMask[] = ".???";
constexpr char kLockUndoMask[] = ".U??";  // of the lock file's own undo files

enum class ControlFile { kLock, kUndo };
enum class ControlUse { kEditing, kRecovery };

// What the mask lacks comes from the file's own path, in its short form and without its extension.
std::string ControlFilePathOf(const std::string& file, const std::string& mask);
// The same for a file that may come from anybody. Throws what to do when the mask leads elsewhere, or to a
// file that is no control file.
std::string FindControlFile(const std::string& infobase, const std::string& mask, ControlFile file,
                            ControlUse use);
// For this user, where the mask leads away from the infobase.
void AllowControlFolder(const std::string& infobase, const std::string& mask);

// What tells an infobase from its copies in an undo file: its name, or its whole path where the undo files
// have a folder of their own, since copies of the same name may share that.
uint16_t MarkInUndoFile(const std::string& infobase, const std::string& undoFile);

}  // namespace storage
