/*
 * Contains what the three property pages share, and runs the dialog that consists of them. The
 * pages read the infobase through GetProperty and GetPath, and fill in the icon and the file name
 * with ShowIconAndName.
 */
#include "reader/editing/properties/infobase_property_sheet.h"

#include <QLineEdit>
#include <QPlainTextEdit>

#include "platform/desk/dialog_widgets.h"
#include "platform/desk/picture.h"
#include "platform/desk/resources.h"
#include "reader/editing/properties/infobase_icon_decoder.h"
#include "reader/editing/properties/infobase_property_pages.h"
#include "reader/editing/properties/properties.enu.h"
#include "uikit/base/infobase_title_and_path.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {

using namespace desk;

std::optional<std::string> CTavPage::GetProperty(const char* name) const {
  uint32_t size = 0;
  int32_t result = Tav_GetPropertySizeA(infobase_, nullptr, kInfobasePropertyType, name, &size);
  std::string value(size, '\0');
  // An empty property has nothing to read, and its size alone gives the result.
  if (result == TAV_OK && size > 0)
    result = Tav_ReadPropertyA(infobase_, nullptr, kInfobasePropertyType, name, value.data(), size, nullptr);
  // A property that doesn't exist isn't an error, so callers can tell it from one that can't be
  // read.
  if (result == TAV_NOT_FOUND || result == TAV_END_OF_DATA) return "";
  return result == TAV_OK ? std::optional(value) : std::nullopt;
}

std::string CTavPage::GetPath() const {
  char locator[TAV_PATH_SIZE] = "";
  Tav_GetUILA(infobase_, locator);
  return platform::CreatePath(uikit::Tav_SplitUIL(locator));
}

void CTavPage::ShowIconAndName() {
  constexpr int kName = 132, kIcon = 138;
  constexpr uint32_t kDefaultIcon = 2;
  // A missing, unreadable or damaged icon leads to the default icon without a message.
  const std::optional<platform::Raster> own = DecodeIcon(GetProperty("ICO").value_or(""));
  Dlg_SetPicture(Window(), kIcon,
                 own ? Picture::FromPixels({own->width, own->height}, own->pixels)
                     : Res_Picture(Module()->GetHandle(), kDefaultIcon));
  Dlg_SetText(Window(), kName, platform::GetFileName(GetPath()));
}

void CTavPage::SetHint(int field, std::string_view hint) {
  // The field is of one of these two types, and the cast to the other one returns null.
  if (auto* line = Dlg_GetControlAs<QLineEdit>(Window(), field)) line->setPlaceholderText(ToQt(hint));
  if (auto* lines = Dlg_GetControlAs<QPlainTextEdit>(Window(), field)) lines->setPlaceholderText(ToQt(hint));
}

bool CTavPage::ShowManagerError(uint32_t textId) {
  uikit::SMessageBox(Window(), GetString(textId), GetString(msg::kInfobaseProperties), kIconStop,
                     {Tav_GetErrorA()});
  return false;
}

bool InfobasePropertySheet(ZWND owner, tagTAV* infobase, const Font* font,
                           const std::string& queryComponent) {
  // The array owns the pages, and the sheet only refers to them. It must therefore exist until
  // Sheet_Run returns.
  const std::unique_ptr<uikit::CZRPage> pages[] = {
      MakeGeneralPage(infobase), MakeSummaryPage(infobase, font, queryComponent), MakeMiscPage(infobase)};
  PropertySheet sheet{.caption = uikit::FastString(msg::kPropertiesTitle)};
  for (const auto& page : pages) sheet.pages.push_back(page->Page());
  // Returns true even if the user cancels, and false only if the dialog couldn't run.
  return Sheet_Run(&sheet, owner) != kDialogFailed;
}

}  // namespace reader
