// Failures and their texts, and the frame of a handler's exported functions.
#pragma once

#include <functional>
#include <string>

#include "common/exception.h"

namespace handlers {

enum Message : uint32_t {
  kCannotOpen = 1,
  kCannotRead = 2,
  kCannotCreate = 3,
  kEditVerb = 6,
  kNoEditor = 13,
  kNoImageSize = 14,
  kOldCaller = 19,
  kCancelled = 21,
  kCannotReadObject = 22,
  kCannotWrite = 23,
  kNoBitmapFile = 25,
  kUnknownType = 27,
  kNoImportFilter = 28,
  kIsLinked = 29,
  kNoBitmapToPaste = 30,
  kBitmapName = 31,
  kObjectTooShort = 33,
  kNoUnitSize = 34,
  kNoLinkedPath = 35,
  kNoMetafile = 36,
  kDamagedMetafile = 38,
  kCannotConvert = 39,
  kNoPlaceableHeader = 40,
  kCannotPasteLink = 41,
  kNoMetafileToPaste = 42,
  kCannotReadClipboard = 43,
  kMetafileName = 44,
  kNoFilterKey = 49,
  kNoFilterPath = 50,
  kCannotLoad = 51,
  kNoFilterLibrary = 52,
  kImportFailed = 53,
  kExportFailed = 54,
  kExportedNoBitmap = 55,
  kUnknownStoredType = 56,
  kDamagedLinks = 60,
  kTakesNoLinks = 61,
  kOutOfMemory = 12512,
};

// Loads the texts of the user's language, unless that is done. Throws when there are none.
void LoadTexts();
std::string Text(uint32_t message, std::initializer_list<common::Insert> inserts = {});

// Throws a failure with the code 1.
[[noreturn]] void Obj_Error(uint32_t message, std::initializer_list<common::Insert> inserts = {});
// Throws the manager's code and text, unless the code is 0.
void Obj_XvtTavError(int32_t code);

// Runs an exported function's work: 0, or the code of what it threw, whose text `ErrorText` then has.
int32_t Guarded(const std::function<void()>& work) noexcept;
const char* ErrorText();

}  // namespace handlers
