// The paths of the *control files* of an infobase: its lock file and its undo files. The infobase contains a
// path pattern, called mask, for each kind of file. Because infobases can come from anybody, a mask is used
// only if it leads to the infobase's own folder or to a folder that the settings allow. Each entry under
// "Software\Brixa\4\Server\ControlFolders" allows one folder.
#pragma once

#include <string>

namespace storage {

constexpr char kLockMask[] = ".LCK", kUndoMask[] = ".???";
constexpr char kLockUndoMask[] = ".U??";  // undo files of the lock file itself

enum class ControlFile { kLock, kUndo };
enum class ControlFilePurpose { kEditing, kRecovery };

// Converts a mask to a complete path. If the mask contains no folder or no file name, the missing part is
// taken from the infobase's path. The infobase's file name is shortened to at most 8 characters, and its
// extension is left out.
std::string MakeControlFilePath(const std::string& infobase, const std::string& mask);
// Like `MakeControlFilePath`, but for a mask from an infobase, which anybody may have written. If the mask
// leads to a folder that is not allowed, or to a file that is not a control file, this throws a message that
// tells the user what to do.
std::string ResolveControlFile(const std::string& infobase, const std::string& mask, ControlFile file,
                               ControlFilePurpose purpose);
// Allows the folder to which the mask leads, by adding it to the user's settings.
void AllowControlFolder(const std::string& infobase, const std::string& mask);

// Returns the mark that identifies an infobase in its undo files, so that they aren't mistaken for the undo
// files of a copy. The mark is a hash of the infobase's file name (`HashFileName`). If the undo files are in
// another folder, the hash includes the full path, because infobases with the same name may share that
// folder.
uint16_t GetUndoFileMark(const std::string& infobase, const std::string& undoFile);

}  // namespace storage
