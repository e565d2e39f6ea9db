#include "reader/editing/format_dialog_pages/border_page.h"
#include "reader/editing/format_dialog_pages/object_property_pages.h"
#include "reader/editing/format_dialogs/selected_text_formatter.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

// A callback through which an object handler, the library that displays the object, adds its own pages to the
// dialog. `page` points to a `desk::SheetPage`, which is copied. Returns false if the dialog has too many
// pages.
int32_t Object_AddPropSheetPage(void* page, void* sheet) {
  constexpr size_t kMaxPages = 100;
  std::vector<desk::SheetPage>& pages = static_cast<desk::PropertySheet*>(sheet)->pages;
  if (pages.size() >= kMaxPages) return false;
  if (page) pages.push_back(*static_cast<const desk::SheetPage*>(page));
  return true;
}

}  // namespace

bool ObjectLayoutDialog(ZWND owner, ZWND document, int32_t lengthUnit) {
  tagTAVXPICTURE picture{.size = sizeof picture};
  tagTAVID object{};
  ZSIZE naturalSize;
  if (!Document_GetPicture(document, &picture, &object, &naturalSize.width, &naturalSize.height))
    return false;

  // The format of a picture has no mask, so it is always written completely.
  const auto write = [&](const tagTAVXPICTURE& changed, ZWND page) {
    if (!CheckFormatResult(Document_SetPicture(document, &changed), page, msg::kObjectProperties))
      return false;
    picture = changed;
    return true;
  };
  const auto applySize = [&](const FormatChange<PictureSize>& change, ZWND page) {
    tagTAVXPICTURE changed = picture;
    if (change.changedMembers & PictureSize::kWidth) changed.width = change.format.width;
    if (change.changedMembers & PictureSize::kHeight) changed.height = change.format.height;
    return write(changed, page);
  };
  const auto applyBorder = [&](const FormatChange<tagFULLBORDER>& change, ZWND page) {
    tagTAVXPICTURE changed = picture;
    SetBorder(change.format, &changed);
    return write(changed, page);
  };
  CObjPropertiesDlg properties(Document_GetInfobase(document), object);
  CObjSizeDlg size({{kAllFormatMembers, picture.width, picture.height}, lengthUnit, applySize}, naturalSize);
  CBorderDlg border({GetBorder(picture), lengthUnit, applyBorder}, BorderKind::kParagraph);
  desk::PropertySheet sheet{uikit::FormatResourceString(msg::kObjectPropertiesTitle),
                            {properties.Page(), size.Page(), border.Page()}};
  const size_t pageCount = sheet.pages.size();
  if (Document_AddPages(document, Object_AddPropSheetPage, &sheet) != 0) sheet.pages.resize(pageCount);
  desk::Sheet_Run(&sheet, owner);
  return true;
}

}  // namespace reader
