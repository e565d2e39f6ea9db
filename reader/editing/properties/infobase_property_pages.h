// The three pages of the infobase properties dialog.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {

class CTavPage : public uikit::CZRPage {
 protected:
  CTavPage(uint32_t dialogId, tagTAV* infobase) : CZRPage(dialogId), infobase_(infobase) {}

  // Returns an empty string if the infobase doesn't have this property, and nullopt if the property can't be
  // read.
  std::optional<std::string> GetProperty(const char* name) const;
  // Returns the path of the infobase's file.
  std::string GetPath() const;
  void ShowIconAndName();
  // Sets a gray text that appears while the field is empty.
  void SetHint(int field, std::string_view hint);
  // Displays an error message that includes the manager library's last error. Returns false.
  bool ShowManagerError(uint32_t textId);

  tagTAV* const infobase_;
};

std::unique_ptr<uikit::CZRPage> MakeGeneralPage(tagTAV* infobase);
std::unique_ptr<uikit::CZRPage> MakeSummaryPage(tagTAV* infobase, const desk::Font* font,
                                                const std::string& queryComponent);
std::unique_ptr<uikit::CZRPage> MakeMiscPage(tagTAV* infobase);

constexpr uint32_t kInfobasePropertyType = 0;  // the type of properties that belong to the infobase itself
constexpr uint32_t kCurrentVersion = 1024;

}  // namespace reader
