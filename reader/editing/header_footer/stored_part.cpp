/*
 * Transfers a header or footer between an infobase object and a document window. When reading, the
 * window pulls the bytes straight from the open object through a callback; when writing, the text
 * is first collected in a string and then written in one call. Errors inside the read callback are
 * remembered in the reader and examined after the transfer.
 */
#include "reader/editing/header_footer/stored_part.h"

#include "controls/document.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using uikit::ControlDid;
using uikit::ManagerDid;

constexpr char kLayoutClass[] = "Page Layout";

const char* NameOf(PagePart part) {
  return part == PagePart::kHeader ? "Header" : "Footer";
}

struct ObjectReader : tagTAVREAD {
  tagTAVOBJECT* object = nullptr;
  // The callback can return only a byte count, so this carries a failure out to HeaderFooter_Read.
  bool hasFailed = false;
};

uint32_t HeaderFooter_TavRead(tagTAVREAD* base, void* buffer, uint32_t size) {
  auto& reader = *static_cast<ObjectReader*>(base);
  uint32_t count = 0;
  const int32_t code = Tav_ReadObject(reader.object, buffer, size, &count);
  // The end of the data is a normal result and must not reach ManagerDid as a failure. The flag
  // stays set even if a later read succeeds.
  reader.hasFailed |= code != TAV_END_OF_DATA && !ManagerDid(code);
  return count;
}

struct TextWriter : tagTAVWRITE {
  std::string text;
};

int HeaderFooter_TavWrite(tagTAVWRITE* writer, const void* bytes, uint32_t count) {
  static_cast<TextWriter*>(writer)->text.append(static_cast<const char*>(bytes), count);
  return true;
}

}  // namespace

bool HeaderFooter_Read(tagTAV* infobase, PagePart part, ZWND document) {
  tagTAVID id{};
  const int32_t found = Tav_GetObjectIDA(infobase, kLayoutClass, NameOf(part), &id);
  if (found == TAV_NOT_FOUND) return true;
  ObjectReader reader{{HeaderFooter_TavRead}};
  if (!ManagerDid(found) || !ManagerDid(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &reader.object)))
    return false;
  const int32_t code = Document_SetTxr(document, &reader);
  // Closed before the results are examined, so the object is released whether or not the transfer
  // worked.
  Tav_CloseObject(reader.object);
  // The document may take a failed read for the end of the text, so its own result isn't enough.
  // Testing the flag first also skips ControlDid after a read error.
  return !reader.hasFailed && ControlDid(code);
}

std::optional<std::string> HeaderFooter_Collect(ZWND document) {
  TextWriter writer{{HeaderFooter_TavWrite}};
  if (!ControlDid(Document_GetTxr(document, &writer))) return std::nullopt;
  return std::move(writer.text);
}

// Into a copy, which takes the old text's place only when it is closed with changes.
bool HeaderFooter_Write(tagTAV* infobase, PagePart part, const std::string& text) {
  tagTAVID id{};
  tagTAVOBJECT* object = nullptr;
  int32_t code = Tav_GetObjectIDA(infobase, kLayoutClass, NameOf(part), &id);
  // Any code other than these two passes both branches and ends at the check below, while `object`
  // is still null.
  if (code == TAV_NOT_FOUND) {
    code =
        Tav_CreateObjectA(infobase, kLayoutClass, NameOf(part), TAVOBJECT_WRITE, nullptr, nullptr, &object);
  } else if (code == TAV_OK) {
    code = Tav_OpenObject(infobase, &id, TAVOBJECT_WRITE, &object);
  }
  if (!ManagerDid(code)) return false;
  const bool isWritten = ManagerDid(Tav_WriteObject(object, text.data(), static_cast<uint32_t>(text.size())));
  // Closing can fail too, so success needs both results. The object is closed even after a failed
  // write.
  code = Tav_CloseObject(object);
  return isWritten && ManagerDid(code);
}

}  // namespace reader
