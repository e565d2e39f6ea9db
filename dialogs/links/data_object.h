// Whole files that an infobase holds: objects of the class "Data", with three properties.
//
//   "NME"  the file's name, with its zero byte
//   "TYP"  its type on the system that stored it, likewise
//   "TME"  when it was stored: 64 bits, in tenths of a microsecond since 1601
//
// What answers false has set the current error, which is empty when the user has cancelled.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "manager/tav.h"
#include "platform/desk/types.h"

namespace dialogs {

inline constexpr char kDataClass[] = "Data";
// The type of the properties that belong to an object.
constexpr uint32_t kObjectProperty = 1;

// Copies the object into the user's cache, unless a good copy lies there, and offers to open that. Out of a
// protected infobase the copy goes to a private folder, which whoever closes the infobase deletes.
bool Data_ExecuteLink(ZWND owner, tagTAV* infobase, const tagTAVID& object);
void Data_DeletePrivateCopies(tagTAV* infobase);
// What an object that is made of this file is called.
std::string GetObjectName(const std::string& path);
// Stores the file as a new object of that name; a failure leaves none.
bool Data_AddFile(ZWND owner, tagTAV* infobase, const std::string& path, const std::string& name);
// A name that is safe to write under. None when the object has none.
std::optional<std::string> Data_GetFileName(tagTAV* infobase, const tagTAVID& object);

// Hands an open object to `take`, with the percentage done, until that answers false. False also when it
// can't be read to its end.
bool ReadObjectInChunks(tagTAVOBJECT* object,
                        const std::function<bool(std::string_view piece, uint32_t percent)>& handleChunk);

}  // namespace dialogs
