/*
 * Opens the infobase that links lead to, and then answers whether destinations, objects and
 * queries work in it. bSuccessfullOpen tries one place after another: the folder of the source,
 * the name as it stands, moved folders, the bare file name, and finally the title directory.
 * TryOpen makes each attempt, keeps the result in `infobase_`, and remembers the first real error
 * for the message at the end. The checks use `infobase_`, `page_` and `binder_`, so they need a
 * successful open first.
 */
#include "validate/link_check/infobase_link_target_lookup.h"

#include "filters/kit/infobase_opening.h"
#include "filters/kit/option_string.h"
#include "platform/code_page.h"
#include "platform/mixed_text.h"
#include "platform/path.h"
#include "platform/paths_from_other_systems.h"
#include "platform/user_and_machine_settings.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

constexpr const char* kWholeText = "[Include:[universe] [fulltext]]";
constexpr char kDirectorySection[] = "Infobase Directory";

// A leading slash, backslash or "<", or a drive, makes a name absolute: "books\law.tav" is
// relative, but "C:\law.tav" isn't.
bool IsRelative(std::string_view name) {
  return !name.starts_with('/') && !name.starts_with('\\') && !name.starts_with('<') &&
         platform::FindPathComponents(name).drive.empty();
}

std::string FindSetting(const std::string& file, std::string_view section, std::string_view key) {
  // A file that can't be read counts as empty, so callers needn't check whether it exists.
  const auto settings =
      flt::MakeBlockOptionReader(flt::ParseSettingsText(flt::ReadFileStart(file).value_or("")));
  std::string value = flt::FltOptGetSectionStr(settings.get(), section, key);
  // The length check keeps a lone quotation mark from being taken for both the opening and the
  // closing one.
  if (value.size() >= 2 && value.front() == '"' && value.back() == '"')
    value = value.substr(1, value.size() - 2);
  return value;
}

struct Title {
  std::string path, database;
};

// Looks up the path of an infobase by its title, following the same rules as the manager. The manager has
// already tried this, but it doesn't report which path it found.
std::optional<Title> FindTitle(const std::string& title) {
  std::string settings;
  // The settings of the user win. Those of the machine are searched only if the user has no such
  // file.
  for (const auto root : {platform::SettingsRoot::kUser, platform::SettingsRoot::kMachine})
    if (settings.empty())
      settings = platform::FindFileAnyCase(platform::GetSettingsFolder(root), "brevio.ini");
  // Both databases are searched for the first section before either is searched for the second, so
  // the order of these loops decides which entry wins.
  for (const char* section : {kDirectorySection, "Master Infobase Directory"}) {
    for (const char* key : {"Local Name Database", "Global Name Database"}) {
      const std::string database = FindSetting(settings, kDirectorySection, key);
      std::string path = FindSetting(database, section, title);
      // Only the part before the first comma is the path, so "law.tav , x" gives "law.tav". An
      // entry of spaces becomes empty, because npos + 1 is 0, and the search goes on.
      path = path.substr(0, path.find(','));
      path.erase(path.find_last_not_of(' ') + 1);
      if (!path.empty())
        return Title{IsRelative(path) ? flt::GivePathNewName(database, path) : path, database};
    }
  }
  return std::nullopt;
}

}  // namespace

bool XLinksChk::bSuccessfullOpen(const std::string& name, const std::string& passPhrase) {
  if (!report_.Tool()->manager) flt::Fail(TFERR_NO_MANAGER);
  // Look up relative names in the folder of the source first, so that this folder takes precedence over the
  // current working directory. Links may omit the extension ".tav".
  const auto opens = [&](const std::string& locator) {
    const auto opensBeside = [&](const std::string& relative) {
      const std::string path = platform::FindForeignPath(folder_, relative);
      return !path.empty() && TryOpen(path, passPhrase);
    };
    const bool hasExtension = !platform::FindPathComponents(locator).extension.empty();
    // For the link "law", this tries "law" and "law.tav" beside the source, and then "law" as it
    // stands. An absolute name goes straight to the last attempt.
    return (IsRelative(locator) && !folder_.empty() &&
            (opensBeside(locator) || (!hasExtension && opensBeside(locator + ".tav")))) ||
           TryOpen(locator, passPhrase);
  };
  // "<server>law.tav" gives "law.tav". Without a separator, npos + 1 is 0 and `file` equals
  // `name`, so the attempt with the bare file name is skipped below as a repetition.
  const std::string file = name.substr(name.find_last_of("/\\>") + 1);
  // Like the reader, look in folders that were moved together with the source before using another infobase
  // with the same name.
  const auto opensMoved = [&] {
    const std::string path = platform::FindInMovedTree(folder_, name, 1);
    return !path.empty() && TryOpen(path, passPhrase);
  };
  if (opens(name) || opensMoved()) {
    WriteReportNote(report_.GetString(msg::kFoundByLinkFile));
  } else if (file != name && !file.empty() && opens(file)) {
    // The note adds the file name, because the infobase was found under a shorter name than the
    // link gives.
    WriteReportNote(report_.GetString(msg::kFoundByLinkFile) + (" " + file));
  } else if (!OpenByTitle(name, passPhrase)) {
    return false;
  }
  // This sets `page_` and `binder_`, which the checks of destinations and queries need. Opening
  // the infobase alone is therefore not enough for success.
  if (Tav_CreateBinderA(infobase_.get(), "", 1, &kWholeText, &page_, &binder_) == TAV_OK) return true;
  report_.FltLogMessage(msg::kCannotOpenBecause, {name, Tav_GetErrorA()});
  return false;
}

bool XLinksChk::OpenByTitle(const std::string& title, const std::string& passPhrase) {
  const std::optional<Title> found = FindTitle(title);
  if (!found) {
    // An empty `openError_` means that the earlier attempts found nothing. Otherwise an infobase
    // was there but couldn't be opened, and its error tells the user more.
    if (openError_.empty()) {
      report_.FltLogMessage(msg::kCannotOpenForLinks, {title});
    } else {
      report_.FltLogMessage(msg::kRefusedForLinks, {title, openError_});
    }
    return false;
  }
  WriteReportNote(report_.GetString(msg::kFoundByTitle) + found->database);
  if (TryOpen(found->path, passPhrase)) return true;
  report_.FltLogMessage(msg::kCannotOpenBecause, {found->path, Tav_GetErrorA()});
  return false;
}

bool XLinksChk::TryOpen(const std::string& locator, const std::string& passPhrase) {
  constexpr uint32_t kReading = 1;
  auto options = flt::NewRecord<tagTAVOPENOPTIONSA>();
  options.access = kReading;
  options.fixedAccess = true;
  tagTAV* opened = nullptr;
  const int32_t result = flt::OpenInfobase(report_.Tool()->manager, locator, passPhrase, options, &opened);
  // TAV_NOT_FOUND is normal while places are being tried, so it isn't kept. Only the first other
  // error is, so later attempts can't replace it.
  if (result != TAV_OK && result != TAV_NOT_FOUND && openError_.empty()) openError_ = Tav_GetErrorA();
  // This releases the infobase of an earlier attempt. `opened` starts as null, so a failure that
  // doesn't set it leaves `infobase_` empty.
  infobase_.reset(opened);
  return result == TAV_OK;
}

void XLinksChk::WriteReportNote(const std::string& text) const {
  const FLTNOTE note{.width = 7200, .height = 2880};
  // If the note is not accepted here, the text is written into the report itself and ends with a
  // line break instead of the note's end code.
  const bool hasNotes = report_.WriteCode(TF_NOTE, &note) == 0;
  report_.WriteString(text);
  report_.WriteCode(hasNotes ? TF_END_NOTE : TF_END_LINE);
}

void XLinksChk::ReportInfobaseVersion(std::string_view infobaseName) const {
  char locator[TAV_PATH_SIZE];
  // The full locator is shown only if it differs from the given name by more than case, so the
  // report doesn't show the same name twice.
  if (Tav_GetUILA(infobase_.get(), locator) == TAV_OK && !platform::EqualNoCase(locator, infobaseName)) {
    report_.WriteString(platform::MixedToRecordText(locator));
    report_.WriteCode(TF_END_LINE);
  }
  // The high part is the major version and the low byte the minor one: 0x0402 is written as 4.2.
  const uint32_t version = Tav_GetInfobaseVersion(infobase_.get());
  report_.WriteString(report_.GetString(msg::kInfobaseVersion) +
                      common::FormatPrintf(" %i.%i", {version >> 8, version & 0xFF}));
}

bool XLinksChk::IsValidJumpDest(const std::string& destination, CFltLogMessageDataList& messages) const {
  tagTAVID id;
  uint32_t index = 0;
  int32_t isMissing = 0;
  // The first call fills `id`, so the second may run only if the first succeeded.
  const bool isValid = Tav_GetDestinationIDA(infobase_.get(), destination.c_str(), &id) == TAV_OK &&
                       Tav_FindDestination(page_, &id, &index, &isMissing) == TAV_OK;
  if (!isValid) messages.Add(msg::kUnknownDestination);
  return isValid;
}

bool XLinksChk::ObjectExists(const std::string& className, const std::string& name,
                             CFltLogMessageDataList& messages) const {
  tagTAVID id;
  const bool exists = Tav_GetObjectIDA(infobase_.get(), className.c_str(), name.c_str(), &id) == TAV_OK;
  if (!exists) messages.Add(msg::kObjectNotInInfobase, {name});
  return exists;
}

bool XLinksChk::IsValidQueryTry(const std::string& engineQuery, CFltLogMessageDataList& messages) const {
  // The lambda captures nothing, so that it can serve as a plain callback. It gets the progress
  // object through the untyped pointer.
  const auto goesOn = [](void* progress, uint32_t, uintptr_t) -> int32_t {
    constexpr int32_t kGoOn = 0, kCancel = -1;
    return static_cast<Progress*>(progress)->ShouldContinue() ? kGoOn : kCancel;
  };
  auto count = flt::NewRecord<tagTAVCOUNT>();
  // The query replaces the one in the binder, and the hits are then read from `page_`. The count
  // is valid only if both calls succeed.
  const bool isAnswered = Tav_ChangeQueryA(binder_, engineQuery.c_str(), goesOn, &progress_) == TAV_OK &&
                          Tav_GetCount(page_, &count) == TAV_OK;
  // If the user has canceled, this throws, so that an interrupted query isn't reported as bad.
  progress_.SendStatusOrThrow();
  // A message is added in all three cases, even for a query that works, so the result depends on
  // the return value and not on whether there are messages.
  messages.Add(!isAnswered       ? msg::kCannotAskQuery
               : count.hits == 0 ? msg::kNoHits
                                 : msg::kRecordsWithHits,
               {count.hits});
  return isAnswered && count.hits > 0;
}

}  // namespace validate
