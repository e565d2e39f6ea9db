// Files that are stored in an infobase, as objects of the class "Data". Each object has three properties:
//
//   "NME"  the name of the file, with a zero byte at the end
//   "TYP"  the file type on the system that stored the file, with a zero byte at the end
//   "TME"  the time when the file was stored, as a 64-bit number of 100-nanosecond intervals since 1601
//
// Before a function returns false, it sets the current error. This error is empty if the user has canceled
// the operation.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

inline constexpr char kDataClass[] = "Data";
// The manager library's type number for the properties of objects.
constexpr uint32_t kObjectProperty = 1;

// Copies the file to the user's cache, and offers to open it. If there already is a current copy, uses this
// copy. Files from protected infobases are copied to a private folder instead. A program that closes an
// infobase must call `Data_DeletePrivateCopies` to delete this folder.
bool Data_ExecuteLink(ZWND owner, tagTAV* infobase, const tagTAVID& object);
void Data_DeletePrivateCopies(tagTAV* infobase);
// Returns the name for an object that is created from this file.
std::string GetObjectName(const std::string& path);
// Stores the file as a new object with this name. If this fails, no object remains.
bool Data_AddFile(ZWND owner, tagTAV* infobase, const std::string& path, const std::string& name);
// Returns a name that is safe to use for a copy of the file, or nullopt if the object has no file name.
std::optional<std::string> Data_GetFileName(tagTAV* infobase, const tagTAVID& object);

// Reads an open object in chunks and passes them to `handleChunk`, together with the percentage read so far.
// Returns false if `handleChunk` returns false, or if the object can't be read completely.
bool ReadObjectInChunks(tagTAVOBJECT* object,
                        const std::function<bool(std::string_view chunk, uint32_t percent)>& handleChunk);

}  // namespace dialogs
