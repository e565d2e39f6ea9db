// The page of the infobase properties dialog that displays how the infobase was created and how it is
// protected.
#include <QLocale>
#include <cstring>

#include "common/locale.h"
#include "platform/desk/picture.h"
#include "platform/desk/resources.h"
#include "reader/editing/properties/infobase_property_pages.h"
#include "reader/editing/properties/password_change_dialog.h"
#include "reader/editing/properties/properties.enu.h"
#include "uikit/base/help_topic_display.h"

namespace reader {
namespace {

using namespace desk;

// nullopt if the answer is unknown
using Answer = std::optional<bool>;

const char* GetVersionName(uint32_t version) {
  constexpr std::pair<uint32_t, const char*> kNames[] = {
      {768, "3.0"}, {769, "3.01"}, {778, "3.1"}, {779, "3.11"}, {kCurrentVersion, "4.x"}};
  for (const auto& [number, name] : kNames) {
    if (number == version) return name;
  }
  return uikit::FastString(msg::kUnknown);
}

std::string GetLanguageName(tagTAV* infobase) {
  uint32_t locale = 0;
  Tav_GetLocaleA(infobase, nullptr, &locale, nullptr);
  const std::string name = common::GetSystemLocaleName(locale);
  return name.empty() ? uikit::FastString(msg::kUnknown)
                      : QLocale(QString::fromStdString(name)).nativeLanguageName().toStdString();
}

class CTavMiscPage : public CTavPage {
 public:
  explicit CTavMiscPage(tagTAV* infobase) : CTavPage(185, infobase) {}
  ~CTavMiscPage() override { ErasePhrases(); }

 private:
  enum {
    kMaster = 100,
    kVersion = 132,
    kLanguage,
    kWriteable = 135,
    kPhraseIndex,
    kEncrypted,
    kCompressed,
    kCompression,
    kNotesFound,
    kPopupsFound,
    kPassPhrase,
    kBound,
    kOwner,
    kRightsManaged,
    kHeadingIndex,
    kChangePhrase = 159,
    // Each yes-or-no property is displayed as a picture and a text ("Yes", "No" or "Unknown"). The ID of the
    // text is the ID of the picture plus this number.
    kWordOffset = 100,
  };
  static constexpr size_t kPhraseSize = sizeof tagTAVOPENOPTIONSA::passPhrase;

  void OnInitDialog() override {
    Dlg_SetText(Window(), kVersion, GetVersionName(Tav_GetInfobaseVersion(infobase_)));
    Dlg_SetText(Window(), kLanguage, GetLanguageName(infobase_));
    char master[TAV_PATH_SIZE] = "";
    Tav_GetMasterUILA(infobase_, master);
    Dlg_SetText(Window(), kMaster, master);
    Dlg_Show(Window(), kMaster, *master);
    ShowOptions();
    Indicate(kNotesFound, IsFoundByPlainQueries("Note"));
    Indicate(kPopupsFound, IsFoundByPlainQueries("Popup"));
    Indicate(kWriteable, GetFlag(Tav_IsWriteable));
    Indicate(kBound, GetFlag(Tav_IsBound));
    Indicate(kOwner, GetFlag(Tav_IsOpenedAsOwner));
    Indicate(kRightsManaged, GetFlag(Tav_IsRightsManaged));
    Dlg_Enable(Window(), kChangePhrase, GetFlag(Tav_IsWriteable).value_or(true));
    Dlg_Show(Window(), kChangePhrase, !GetFlag(Tav_IsRightsManaged).value_or(false));
  }

  void OnHelp(int) override { uikit::HelpEx(GetString(msg::kPropertyPagesTopic)); }

  void OnCommand(int id, int code) override {
    if (id != kChangePhrase || code != kClicked ||
        !ChangePasswordDialog(Window(), oldPhrase_, newPhrase_, kPhraseSize))
      return;
    hasNewPhrase_ = true;
    SetChanged();
  }

  bool OnApply() override {
    if (!hasNewPhrase_) return true;
    const bool isChanged = Tav_ChangePassPhraseA(infobase_, oldPhrase_, newPhrase_) == TAV_OK;
    const bool removesPhrase = !*newPhrase_;
    // Forget the passwords even after a failure. Otherwise, OK would try the same again each time.
    ErasePhrases();
    if (!isChanged)
      return ShowManagerError(isEncrypted_ && removesPhrase ? msg::kEncryptedNeedsPassword
                                                            : msg::kCannotChangePassword);
    // The new password is already in the file. Changing it has also locked the file, so nobody else can open
    // it until the infobase is saved. Without other changes, the user would have no reason to save it. So
    // save it now.
    if (!Tav_IsModified(infobase_)) Tav_CommitA(infobase_, nullptr, nullptr);
    ShowOptions();
    return true;
  }

  void ErasePhrases() {
    explicit_bzero(oldPhrase_, kPhraseSize);
    explicit_bzero(newPhrase_, kPhraseSize);
    hasNewPhrase_ = false;
  }

  void Indicate(int indicator, Answer answer) {
    const uint32_t index = !answer ? 2 : *answer ? 0 : 1;
    constexpr uint32_t kFirstPicture = 510, kFirstWord = msg::kYes;
    Dlg_SetPicture(Window(), indicator, Res_Picture(Module()->GetHandle(), kFirstPicture + index));
    Dlg_SetText(Window(), indicator + kWordOffset, GetString(kFirstWord + index));
  }

  Answer GetFlag(int32_t (*question)(tagTAV*, uint32_t*)) const {
    uint32_t flag = 0;
    return question(infobase_, &flag) == TAV_OK ? Answer(flag != 0) : std::nullopt;
  }

  Answer IsFoundByPlainQueries(const char* field) const {
    if (Tav_GetInfobaseVersion(infobase_) < kCurrentVersion) return false;
    tagTAVID id{};
    uint32_t options = 0;
    if (Tav_GetFieldIDA(infobase_, field, &id) != TAV_OK ||
        Tav_GetFieldIndexOptions(infobase_, &id, &options) != TAV_OK)
      return std::nullopt;
    return (options & TAVFIELD_OUTSIDE) != 0;
  }

  void ShowOptions() {
    tagTAVCREATEOPTIONSA made;
    TAV_INIT(made);
    const bool isKnown = Tav_GetOptionsA(infobase_, &made, nullptr) == TAV_OK;
    explicit_bzero(made.passPhrase, sizeof made.passPhrase);
    const auto indicate = [&](int indicator, bool on) {
      Indicate(indicator, isKnown ? Answer(on) : std::nullopt);
    };
    indicate(kPhraseIndex, made.flags & TAVCREATE_PHRASES);
    indicate(kHeadingIndex, made.flags & TAVCREATE_HEADINGS);
    indicate(kPassPhrase, made.encryption != 0);
    isEncrypted_ = isKnown && made.encryption > 1;
    indicate(kEncrypted, isEncrypted_);
    indicate(kCompressed, made.compression != 0);
    Dlg_SetText(Window(), kCompression,
                GetString(made.compression == 1 ? msg::kStandardCompression : msg::kOwnCompressionTable));
    Dlg_Show(Window(), kCompression, made.compression != 0);
  }

  char oldPhrase_[kPhraseSize] = "", newPhrase_[kPhraseSize] = "";
  bool hasNewPhrase_ = false, isEncrypted_ = false;
};

}  // namespace

std::unique_ptr<uikit::CZRPage> MakeMiscPage(tagTAV* infobase) {
  return std::make_unique<CTavMiscPage>(infobase);
}

}  // namespace reader
