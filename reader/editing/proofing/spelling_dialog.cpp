/*
 * Runs the modal spelling check of a document. SpellDialog loads the language module for the
 * document's infobase, opens the dictionaries and shows CSpellDlg, whose buttons lead to DoSpell,
 * where the document control searches from word to word. During that search the control calls back
 * CheckTerm to accept a word, ChangeAll to replace one without asking, and AbortProc to stay
 * responsive. The ignored words, the replacements and the dictionary's path are in TheSpelling,
 * which outlives the dialogs, so SpellDialogStart must run before the first dialog and
 * SpellDialogStop after the last.
 */
#include "reader/editing/proofing/spelling_dialog.h"

#include <QLineEdit>
#include <filesystem>
#include <map>
#include <set>

#include "platform/code_page.h"
#include "platform/desk/dialog_widgets.h"
#include "platform/desk/window.h"
#include "platform/path.h"
#include "platform/user_and_machine_settings.h"
#include "reader/editing/proofing/proofing.enu.h"
#include "reader/editing/proofing/text_search_dialog_base.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/base/linguistic_module_loader.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

constexpr char kDictionaryValue[] = "UserDictionary";

// What the dialog remembers until the reader exits. All words are in lower case.
struct Spelling {
  // The dictionary in use, and the one that the configuration had at the start. SpellDialogStop
  // only writes the path if the two differ.
  std::string userDictionary, storedDictionary;
  std::set<std::string> ignored;
  // These replacements are made without asking the user, so they only apply to one infobase.
  std::map<std::string, std::string> replacements;
  // The locator of the infobase that the replacements were made for.
  std::string infobase;
};

// The object is created at the first use and never deleted, so no destructor runs for it when the
// program exits.
Spelling& TheSpelling() {
  static auto* spelling = new Spelling;
  return *spelling;
}

// Stores the new locator and compares it with the previous one in the same step. Ignored words
// stay, because they are harmless in another infobase. A null infobase counts as one with an empty
// locator.
void ResetReplacementsOfOtherInfobase(tagTAV* infobase) {
  char locator[TAV_PATH_SIZE] = "";
  if (infobase) Tav_GetUILA(infobase, locator);
  if (std::exchange(TheSpelling().infobase, locator) != locator) TheSpelling().replacements.clear();
}

// Returns the path of a dictionary. If the name doesn't include a folder, the file is in the folder of the
// user's settings, which is created if necessary.
std::string GetDictionaryPath(const std::string& name) {
  // An empty name means that there is no user dictionary, so it must not turn into the path of the
  // settings folder.
  if (name.empty() || !platform::GetDir(name).empty()) return name;
  const std::string folder = platform::GetSettingsFolder(platform::SettingsRoot::kUser);
  // Errors are ignored here, because they are reported when the dictionary is opened.
  std::error_code failure;
  std::filesystem::create_directories(folder, failure);
  return folder + "/" + name;
}

// The dictionaries for the language, and the user's own dictionary.
class Dictionaries {
 public:
  // Takes over the language module, which has to stay loaded until the destructor has closed the
  // dictionaries.
  explicit Dictionaries(uikit::NLSOBJECT language) : language_(std::move(language)) {}
  ~Dictionaries() { Close(); }

  const uikit::NLSINS* operator->() const { return language_.get(); }

  // `userDictionary` can be empty. If a dictionary can't be opened, closes all of them, sets the current
  // error and returns false.
  bool Open(const std::string& userDictionary) {
    // InitDictionary and TerminateDictionary must stay paired, so the previous dictionaries are
    // closed first. After a failure, they are therefore not open any more, and the caller has to
    // open them again.
    Close();
    const std::string path = GetDictionaryPath(userDictionary);
    char error[256] = "";
    const int32_t result = language_->InitDictionary(path.c_str(), error, sizeof error);
    isOpen_ = result == NL_OK;
    // Without a user dictionary there is no path to name, so the message contains the text from
    // InitDictionary instead.
    return isOpen_ ||
           uikit::Brevio_Fail(result == NL_DICTIONARY_REFUSED ? msg::kNoWordList : msg::kCannotOpenDictionary,
                              {path.empty() ? error : path});
  }

  // If the user's dictionary can't be opened, displays a message and continues without it.
  bool OpenWithUserDictionary(ZWND owner) {
    if (Open(TheSpelling().userDictionary)) return true;
    // The reason is copied now, because the next call of Open can replace the current error. If
    // that call fails too, its error is the one that the caller of SpellDialog sees.
    const std::string reason = uikit::Brevio_GetError();
    if (!Open({})) return false;
    Dlg_MessageBox(owner, reason, uikit::FastString(msg::kSpelling), kIconWarning);
    return true;
  }

 private:
  void Close() {
    // Clearing the flag in the same step makes a second call harmless, for example from the
    // destructor after a failed Open.
    if (std::exchange(isOpen_, false)) language_->TerminateDictionary();
  }

  uikit::NLSOBJECT language_;
  bool isOpen_ = false;
};

class CSpellDlg : public TextSearchDialogBase {
 public:
  CSpellDlg(ZWND owner, const Font* font, ZWND document, Dictionaries& dictionaries,
            std::function<void()> onMoved)
      : TextSearchDialogBase(137, owner, document, std::move(onMoved)),
        font_(font),
        dictionaries_(dictionaries) {}

 private:
  // Values without a number continue from the previous one: kChange is 160 and kDictionary is 164.
  // Since kSkip is the OK button, OnOK of the base class also arrives as a click on kSkip.
  enum {
    kSkip = kIdOk,
    kWord = 100,
    kIgnoreAll = 159,
    kChange,
    kChangeAll,
    kSuggest,
    kAdd,
    kDictionary,
    kCorrection = 175,
    kSuggestions = 186
  };

  void OnInitDialog() override {
    TextSearchDialogBase::OnInitDialog();
    for (const int id : {kWord, kCorrection, kSuggestions}) {
      if (font_) Wnd_SetFont(GetControl(id), *font_);
    }
    EnableSpellDlg();
    // Start the first check when the dialog is visible, so that the user can cancel it.
    Wnd_Post(Window(), WM_COMMAND, MakeCommandParam(kSkip, kClicked));
  }

  // The word lists and the dictionary are updated before the search continues, so that the search
  // already takes the new entry into account. If a word can't be added, the search still goes on
  // after the message.
  void OnIdleCommand(int id, int code) override {
    if (id == kSuggestions && code == kSelectionChanged) UseSuggestion();
    if (id == kSuggestions && code == kDoubleClicked) Change();
    if ((id == kWord || id == kCorrection) && code == kChanged) EnableSpellDlg();
    if (code != kClicked) return;
    const std::string word = Dlg_Text(Window(), kWord);
    if (id == kIgnoreAll) TheSpelling().ignored.insert(platform::ToLower(word));
    if (id == kChangeAll) TheSpelling().replacements[platform::ToLower(word)] = Correction();
    if (id == kAdd && dictionaries_->AddWord(word.c_str()) != 0)
      ErrorMessageBox(msg::kCannotAddWord, kIconWarning, {word});
    if (id == kSkip || id == kIgnoreAll || id == kAdd) DoSpell(DOCUMENT_FIND);
    if (id == kChange || id == kChangeAll) Change();
    if (id == kSuggest) FillSuggestion();
    if (id == kDictionary) SelectDict();
  }

  std::string Correction() const { return Dlg_Text(Window(), kCorrection); }
  // Only a word that the search has found can be replaced. An empty correction doesn't delete the
  // word.
  bool CanChange() const { return found_ && !Correction().empty(); }

  void Change() {
    if (CanChange()) DoSpell(DOCUMENT_REPLACE);
  }

  // Must be called whenever found_ or one of the two text fields changes, because the state of the
  // buttons depends on all three. Enter applies the correction if there is one, and otherwise
  // skips the word.
  void EnableSpellDlg() {
    const bool hasWord = !Dlg_Text(Window(), kWord).empty();
    Dlg_SetText(Window(), kSkip, GetString(found_ ? msg::kSkip : msg::kStart));
    Dlg_Enable(Window(), kIgnoreAll, found_);
    for (const int button : {kChange, kChangeAll}) Dlg_Enable(Window(), button, CanChange());
    for (const int button : {kSuggest, kAdd}) Dlg_Enable(Window(), button, hasWord);
    Dlg_SetDefaultButton(Window(), CanChange() ? kChange : kSkip);
  }

  // Continues the search, after replacing the current word if the mode is DOCUMENT_REPLACE. The
  // buffer `word` works in both directions: it passes the correction to the control and returns
  // the next unknown word.
  void DoSpell(uint32_t mode) {
    const std::string correction = mode == DOCUMENT_REPLACE ? Correction() : "";
    char word[DOCUMENT_MAX_FIND_TEXT + 1] = "";
    // copy() doesn't add a terminator. The array is filled with zeros and has one more byte than
    // is copied, so even a correction that is cut off ends with a zero.
    correction.copy(word, DOCUMENT_MAX_FIND_TEXT);
    // The callbacks receive this pointer as void*. AbortProc casts it back to the base class, so
    // it must be converted to exactly that type here, and CheckTerm has to go through the base
    // class as well.
    const tagDOCUMENTSPELLA spell{word,      sizeof word, 1,
                                  true,      mode,        CheckTerm,
                                  ChangeAll, AbortProc,   static_cast<TextSearchDialogBase*>(this)};
    const Outcome outcome =
        RunSearch([&](int32_t* found) { return Document_SpellCheckA(document_, &spell, found); });
    // If the word couldn't be replaced, the dialog continues to display it with the user's correction.
    if (outcome.result != ZRCTRL_OK && word == correction && Document_IsSelection(document_)) return;
    found_ = outcome.found;
    Dlg_SetText(Window(), kWord, found_ ? word : "");
    FillSuggestion();
    // For other failures, RunSearch has already displayed the message. If the user keeps the
    // dialog open at the end of the text, found_ is 0, so the button says "Start" again.
    if (outcome.result != ZRCTRL_NO_DATA) return;
    ErrorMessageBox(msg::kSpellingIsChecked, kIconInformation);
    if (ErrorMessageBox(msg::kCloseSpellingCheck, kBoxYesNo | kIconQuestion) == kIdYes) EndDialog(0);
  }

  // A result other than 0 accepts the word. Ignored words are looked up first and don't reach the
  // dictionary.
  static int32_t CheckTerm(void* dialog, const char* word) {
    return TheSpelling().ignored.contains(platform::ToLower(word)) ||
           static_cast<CSpellDlg*>(static_cast<TextSearchDialogBase*>(dialog))
               ->dictionaries_->CheckWord(word);
  }

  // Returns nullptr if the word has no replacement. The case of the word doesn't matter: after
  // "Teh" was changed everywhere to "The", the key is "teh", and "TEH" also becomes "The". The
  // pointer refers to the map's own string, which can't change during a search because OnCommand
  // drops the clicks.
  static const char* ChangeAll(void*, const char* word) {
    const auto found = TheSpelling().replacements.find(platform::ToLower(word));
    return found == TheSpelling().replacements.end() ? nullptr : found->second.c_str();
  }

  // Returns 0 if the list couldn't take the suggestion.
  static int32_t SuggestionProc(void* list, const char* suggestion) {
    return List_Add(static_cast<ZWND>(list), kSelf, suggestion) != kNoItem;
  }

  // Selects the first suggestion and copies it to the correction, so that a single click on Change
  // accepts it. If the dictionary suggests nothing, the empty field shows this as its placeholder.
  void FillSuggestion() {
    const std::string word = Dlg_Text(Window(), kWord);
    List_Clear(Window(), kSuggestions);
    if (!word.empty()) dictionaries_->GetSuggestions(word.c_str(), GetControl(kSuggestions), SuggestionProc);
    List_Select(Window(), kSuggestions, 0);
    const bool hasNone = !word.empty() && List_Count(Window(), kSuggestions) == 0;
    if (auto* field = Dlg_GetControlAs<QLineEdit>(Window(), kCorrection))
      field->setPlaceholderText(ToQt(hasNone ? GetString(msg::kNoSuggestions) : ""));
    UseSuggestion();
    Dlg_FocusControl(Window(), kCorrection);
  }

  // Replaces whatever the user has typed as a correction.
  void UseSuggestion() {
    Dlg_SetText(Window(), kCorrection,
                List_Text(Window(), kSuggestions, List_SelectedIndex(Window(), kSuggestions)));
    EnableSpellDlg();
  }

  void SelectDict() {
    FileDialog request{.title = GetString(msg::kYourDictionary),
                       .filters = uikit::ParseFileFilters(GetString(msg::kDictionaryFiles)),
                       .path = GetDictionaryPath(TheSpelling().userDictionary),
                       .defaultExtension = "dct",
                       .mustExist = false};
    if (!Dlg_ChooseFileToOpen(Window(), &request)) return;
    // Open closes the current dictionaries even if it fails. The path is only remembered after a
    // success, so that the previous one is still known below.
    if (dictionaries_.Open(request.path)) {
      TheSpelling().userDictionary = request.path;
      return;
    }
    // The message comes before the next attempts, which can set another error. They try the
    // previous user dictionary first, and then the language's dictionaries alone.
    ErrorMessageBox("%s", kIconWarning, {uikit::Brevio_GetError()});
    // Close the dialog if no dictionary can be opened, because all words would then be accepted.
    if (!dictionaries_.Open(TheSpelling().userDictionary) && !dictionaries_.Open({}))
      EndDialog(kDialogFailed);
  }

  const Font* const font_;
  Dictionaries& dictionaries_;
  // Whether the field kWord displays a word that the last search found, rather than one that the
  // user typed.
  bool found_ = false;
};

}  // namespace

void SpellDialogStart(const uikit::Key* configuration) {
  const std::optional<std::string> stored =
      configuration ? configuration->Read(kDictionaryValue) : std::nullopt;
  // Without a stored path, the default name is used and storedDictionary stays empty. The two then
  // differ, so SpellDialogStop writes the default name.
  TheSpelling() = {stored.value_or(uikit::FastString(msg::kUserDictionaryName)), stored.value_or("")};
  uikit::NlsMgr_Start();
}

void SpellDialogStop(const uikit::Key* configuration) {
  // This is a reference to the object that is reset below, so the path has to be written first.
  const Spelling& spelling = TheSpelling();
  if (configuration && spelling.userDictionary != spelling.storedDictionary)
    configuration->Write(kDictionaryValue, spelling.userDictionary);
  TheSpelling() = {};
  uikit::NlsMgr_Stop();
}

int32_t SpellDialog(ZWND owner, const Font* font, ZWND document, std::function<void()> onMoved) {
  uikit::NLSOBJECT language;
  if (uikit::NlsMgr_LoadLanguageModule(Document_GetInfobase(document), &language) != 0) {
    uikit::Brevio_Error(msg::kNoLanguageModule);
    return 1;
  }
  ResetReplacementsOfOtherInfobase(Document_GetInfobase(document));
  Dictionaries dictionaries(std::move(language));
  // `dictionaries` must outlive the dialog, which only keeps a reference to it. The result is 1 if
  // no dictionary could be opened at the start or after the user chose another one.
  return !dictionaries.OpenWithUserDictionary(owner) ||
         CSpellDlg(owner, font, document, dictionaries, std::move(onMoved)).DoModal() == kDialogFailed;
}

}  // namespace reader
