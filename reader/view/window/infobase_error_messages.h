// Error messages for infobases that can't be opened, saved or changed. They name the file without its folder,
// and tell the user what to do.
#pragma once

#include <string>

#include "reader/view/infobase_view.h"

namespace reader {

// Both functions set the current error and return false. `reason` is the manager library's message, which is
// used if there is no better explanation.
bool SetOpenError(const std::string& locator, int32_t result, const std::string& reason);
bool SetSaveError(tagTAV* infobase, const std::string& reason);

// Reads the title, all formats and the names of the query templates. If one of them exists but can't be read,
// or if the table of contents couldn't be read earlier, returns the manager library's message. Call this
// function to detect such damage, because other code treats what it can't read as missing.
std::string FindReadError(const tagTAVVIEW* view);

// If `reason` says that this infobase is incomplete or damaged, sets the current error and returns true. If
// `reason` says this about the master of a shadow, returns false. The caller should then use `reason` as the
// error message, because only this text names the master.
bool SetDamageError(const std::string& locator, const std::string& reason);

// If another file now has the path of the view's infobase or of its master, returns the name of this file.
// Otherwise, returns an empty string. This usually happens when a new edition is published.
std::string FindReplacedFile(const tagTAVVIEW* view);

// If there is such a file, tells the user that searches still use the old one. Each open infobase is reported
// only once. The user may close the view while the message is open.
void ReportReplacedFile(const tagTAVVIEW* view);

// If the reason is that this infobase or its master is damaged or incomplete, returns the name of the damaged
// file. Otherwise, returns an empty string.
std::string FindDamagedFile(tagTAV* infobase, const std::string& reason);

// If the infobase can only be read because a later version of the program has created it, returns the message
// that explains this. Otherwise, returns an empty string. `view` may be null.
std::string FindLaterVersionMessage(const tagTAVVIEW* view);

// Returns a sentence that explains how to write notes in a read-only infobase by creating a shadow. Messages
// that the infobase is read-only end with this sentence. Returns an empty string if the user doesn't need a
// shadow or can't create one, or if the infobase is damaged. `view` may be null.
std::string GetShadowAdvice(const tagTAVVIEW* view);

}  // namespace reader
