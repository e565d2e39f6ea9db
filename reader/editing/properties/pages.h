// The three pages of an infobase's properties.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/font.h"
#include "uikit/dialog/zr_dialog.h"

namespace reader {

class CTavPage : public uikit::CZRPage {
 protected:
  CTavPage(uint32_t dialogId, tagTAV* infobase) : CZRPage(dialogId), infobase_(infobase) {}

  // Empty when the infobase lacks it, none when it can't be read.
  std::optional<std::string> GetProperty(const char* name) const;
  // Of the infobase's file.
  std::string GetPath() const;
  void ShowIconAndName();
  // A grey text that shows while the field is empty.
  void SetHint(int field, std::string_view hint);
  // With the manager's last error as its insert. It answers false.
  bool ShowManagerError(uint32_t textId);

  tagTAV* const infobase_;
};

std::unique_ptr<uikit::CZRPage> MakeGeneralPage(tagTAV* infobase);
std::unique_ptr<uikit::CZRPage> MakeSummaryPage(tagTAV* infobase, const desk::Font* font,
                                                const std::string& queryComponent);
std::unique_ptr<uikit::CZRPage> MakeMiscPage(tagTAV* infobase);

constexpr uint32_t kInfobasePropertyType = 0;  // the type of its own properties
constexpr uint32_t kCurrentVersion = 1024;

}  // namespace reader
