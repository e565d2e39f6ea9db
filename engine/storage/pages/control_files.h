// The paths of an infobase's lock file and undo files, its *control files*. The infobase holds a mask for
// each, and may come from anybody: so a mask counts only when it leads to the infobase's own folder, or to
// one that the settings allow. Each entry below "Software\Brixa\4\Server\ControlFolders" allows one folder.
#pragma once

#include <string>

namespace storage {

constexpr char kLockMask[] = ".LCK", kUndoMask[] = ".???";
constexpr char kLockUndoMask[] = ".U??";  // of the lock file's own undo files

enum class ControlFile { kLock, kUndo };
enum class ControlFilePurpose { kEditing, kRecovery };

// Completes a mask: folder and name that it lacks are those of `file`, in its short form and without
// extension.
std::string MakeControlFilePath(const std::string& infobase, const std::string& mask);
// The same for a mask that may come from anybody. When it leads to another folder, or to a file that is no
// control file, this throws a message that says what the user can do.
std::string ResolveControlFile(const std::string& infobase, const std::string& mask, ControlFile file,
                               ControlFilePurpose purpose);
// Allows this user the folder to which the mask leads.
void AllowControlFolder(const std::string& infobase, const std::string& mask);

// The mark (`MarkOf`) that an undo file holds of its infobase, by which it is not taken for that of a copy.
// Made of the infobase's name, or of its whole path when the undo files lie in another folder: copies of the
// same name may share that.
uint16_t GetUndoFileMark(const std::string& infobase, const std::string& undoFile);

}  // namespace storage
