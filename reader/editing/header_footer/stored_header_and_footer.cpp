/*
 * Moves the text of a header or footer between its named object in the infobase and a document
 * window. The window exchanges data through callbacks, so the code gives it structures that extend
 * the callback types with a string. Reading also keeps the stored bytes, which writing passes on
 * when it replaces an existing object. The caller must therefore read first and keep that string
 * until it writes.
 */
#include "reader/editing/header_footer/stored_header_and_footer.h"

#include "controls/document.h"
#include "dialogs/links/popup_and_page_header_text.h"
#include "platform/desk/window.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using uikit::CheckControlResult;
using uikit::CheckManagerResult;

constexpr char kLayoutClass[] = "Page Layout";

const char* GetObjectName(PagePart part) {
  return part == PagePart::kHeader ? "Header" : "Footer";
}

struct TextReader : tagTAVREAD {
  std::string_view rest;
};

uint32_t HeaderFooter_TavRead(tagTAVREAD* reader, void* buffer, uint32_t size) {
  std::string_view& rest = static_cast<TextReader*>(reader)->rest;
  // Copies no more than what is left, so the count becomes 0 at the end. With 10 bytes left and a
  // buffer of 4, the calls return 4, 4, 2 and 0.
  const size_t count = rest.copy(static_cast<char*>(buffer), size);
  rest.remove_prefix(count);
  return static_cast<uint32_t>(count);
}

struct TextWriter : tagTAVWRITE {
  std::string text;
};

int HeaderFooter_TavWrite(tagTAVWRITE* writer, const void* bytes, uint32_t count) {
  static_cast<TextWriter*>(writer)->text.append(static_cast<const char*>(bytes), count);
  return true;
}

}  // namespace

bool HeaderFooter_Read(tagTAV* infobase, PagePart part, ZWND document, std::string& storedText) {
  tagTAVID id{};
  const int32_t found = Tav_GetObjectIDA(infobase, kLayoutClass, GetObjectName(part), &id);
  // Tested before CheckManagerResult, so that a missing header or footer isn't treated as an
  // error.
  if (found == TAV_NOT_FOUND) return true;
  std::optional<std::string> text =
      CheckManagerResult(found) ? dialogs::ReadObjectText(infobase, id) : std::nullopt;
  if (!text) return false;
  storedText = std::move(*text);
  // The reader refers to the characters of `storedText` without copying them, so the string must
  // be filled before this line and stay unchanged until Document_SetTxr returns.
  TextReader reader{{HeaderFooter_TavRead}, storedText};
  return CheckControlResult(Document_SetTxr(document, &reader));
}

std::optional<std::string> HeaderFooter_GetText(ZWND document) {
  TextWriter writer{{HeaderFooter_TavWrite}};
  if (!CheckControlResult(Document_GetTxr(document, &writer))) return std::nullopt;
  return std::move(writer.text);
}

bool HeaderFooter_Write(ZWND owner, tagTAV* infobase, PagePart part, std::string& storedText,
                        const std::string& newText) {
  tagTAVID id{};
  tagTAVOBJECT* object = nullptr;
  // Trying to create the object first leaves no gap between a check and the creation. If another
  // user has created it since the text was read, the result is TAV_EXISTS and the text goes
  // through the replacement below.
  int32_t code = Tav_CreateObjectA(infobase, kLayoutClass, GetObjectName(part), TAVOBJECT_WRITE, nullptr,
                                   nullptr, &object);
  if (code != TAV_EXISTS) {
    if (!CheckManagerResult(code)) return false;
    const bool isWritten =
        CheckManagerResult(Tav_WriteObject(object, newText.data(), static_cast<uint32_t>(newText.size())));
    // The object is closed even if writing failed. The result of closing is checked only after a
    // successful write, so the first error remains the current one.
    code = Tav_CloseObject(object);
    return isWritten && CheckManagerResult(code);
  }
  return CheckManagerResult(Tav_GetObjectIDA(infobase, kLayoutClass, GetObjectName(part), &id)) &&
         dialogs::ReplaceObjectText(owner, desk::Wnd_GetText(owner).c_str(), infobase, id, storedText,
                                    newText);
}

}  // namespace reader
