#include "reader/view/window/infobase_error_messages.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>

#include "common/ascii_case.h"
#include "common/infobase_locator.h"
#include "common/locale.h"
#include "controls/templates/query_template_file.h"
#include "language/enu/strings.h"
#include "platform/error_text.h"
#include "platform/file.h"
#include "platform/path.h"
#include "reader/shell/main_window_api.h"
#include "reader/view/resources/view.enu.h"
#include "uikit/base/locale_resources.h"
#include "uikit/base/system_error_text.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

namespace fs = std::filesystem;

bool IsOfficeDocument(const fs::path& path) {
  const std::string extension = common::ToAsciiLower(path.extension().string());
  return extension == ".docx" || extension == ".odt";
}

bool IsInfobaseName(const fs::path& path) {
  const std::string extension = common::ToAsciiLower(path.extension().string());
  return extension == ".tav" || extension == ".sdw" || extension == ".tvl";
}

// Returns the string ID of the reason why the file can't be opened, or 0 if examining the file doesn't reveal
// the reason.
uint32_t FindAdvice(const fs::path& path) {
  std::error_code failure;
  const fs::file_status status = fs::status(path, failure);
  if (status.type() == fs::file_type::not_found) return msg::kNoSuchFile;
  if (fs::is_directory(status)) return msg::kFileIsFolder;
  if (!fs::is_regular_file(status)) return 0;
  if (fs::file_size(path, failure) == 0) return msg::kInfobaseIsEmpty;
  if (access(path.c_str(), R_OK) != 0) return msg::kMayNotReadFile;
  if (IsInfobaseName(path) || Tav_GetFileVersionA(g_pSession, path.c_str()) != 0) return 0;
  return IsOfficeDocument(path) ? msg::kFileIsOfficeDocument : msg::kFileIsNoInfobase;
}

// Reports whether an engine message contains the text for this error number. Looks for the translated and the
// English text, because the engine may use a different language than this program.
bool HasReason(const std::string& message, int error) {
  return message.find(uikit::GetErrorReason(error)) != message.npos ||
         message.find(platform::GetErrorText(error)) != message.npos;
}

// Reports whether an engine message says that this file is damaged or incomplete.
bool ReportsDamage(const std::string& message, const std::string& path) {
  if (path.empty() || message.find(path) == message.npos) return false;
  return HasReason(message, platform::kFileIncomplete) ||
         std::ranges::any_of(common::GetMessageTranslations(msg::kDamagedInfobase), [&](std::string text) {
           text.resize(std::min(text.size(), text.find("%2")));  // %2 is the number of the damaged page
           return message.find(common::FormatText(text, std::array{common::Insert(path)})) != message.npos;
         });
}

// Removes the folder of the infobase from an error message. The paths of other files remain complete, because
// the user may need them to find these files.
std::string WithoutFolder(std::string text, const std::string& path) {
  const size_t folder = path.size() - platform::GetFileName(path).size();
  if (folder == 0) return text;
  for (size_t at = 0; (at = text.find(path, at)) != text.npos;) text.erase(at, folder);
  return text;
}

// Returns false if the title, a format or the name of a query template exists but can't be read.
bool CanReadDefinitions(tagTAV* infobase) {
  tagTAVSTYLE style;
  tagTAVPARA paragraph;
  tagTAVCHARA character;
  TAV_INIT(style), TAV_INIT(paragraph), TAV_INIT(character);
  const auto canReadEach = [&](auto createIterator, auto getId, auto read, auto... formats) {
    tagTAVITERATOR* names = nullptr;
    char name[TAV_NAME_SIZE];
    tagTAVID id;
    int32_t result = createIterator(infobase, "*", &names);
    if (result == TAV_OK) result = Tav_FirstA(names, 0, name);
    while (result == TAV_OK) {
      result = getId(infobase, name, &id);
      if (result == TAV_OK) result = read(infobase, &id, formats...);
      if (result != TAV_FAILED) result = Tav_NextA(names, 0, name);
    }
    if (names) Tav_DestroyIterator(names);
    return result != TAV_FAILED;
  };
  const auto listTemplates = [](tagTAV* from, const char* mask, tagTAVITERATOR** names) {
    return Tav_CreateObjectIteratorA(from, templates::kTemplateClass, mask, names);
  };
  const auto getTemplateId = [](tagTAV* from, const char* name, tagTAVID* id) {
    return Tav_GetObjectIDA(from, templates::kTemplateClass, name, id);
  };
  const auto readNothing = [](tagTAV*, const tagTAVID*) { return int32_t{TAV_OK}; };
  uint32_t size = 0;
  return Tav_GetPropertySizeA(infobase, nullptr, 0, "TTL", &size) != TAV_FAILED &&
         canReadEach(Tav_CreateLevelIteratorA, Tav_GetLevelIDA, Tav_ReadLevelA, &style, &paragraph,
                     &character) &&
         canReadEach(Tav_CreateParaStyleIteratorA, Tav_GetParaStyleIDA, Tav_ReadParaStyleA, &style,
                     &paragraph, &character) &&
         canReadEach(Tav_CreateCharStyleIteratorA, Tav_GetCharStyleIDA, Tav_ReadCharStyleA, &character) &&
         canReadEach(Tav_CreateLinkStyleIteratorA, Tav_GetLinkStyleIDA, Tav_ReadLinkStyleA, &character) &&
         canReadEach(Tav_CreateHighlighterIteratorA, Tav_GetHighlighterIDA, Tav_ReadHighlighterA,
                     &character) &&
         canReadEach(Tav_CreateFieldIteratorA, Tav_GetFieldIDA, Tav_ReadFieldA, &character, nullptr) &&
         canReadEach(listTemplates, getTemplateId, readNothing);
}

}  // namespace

bool SetOpenError(const std::string& locator, int32_t result, const std::string& reason) {
  if (result == TAV_PASS_PHRASE || result == TAV_BEING_SAVED)  // the user has canceled
    return uikit::Brevio_SetError({}), false;
  const std::string path(common::SplitUIL(locator).path);
  const uint32_t advice = FindAdvice(path);
  // The manager library also looks for the infobase in other folders. If it found and rejected the infobase
  // there, don't report that the file doesn't exist in this folder.
  if (advice != 0 && (advice != msg::kNoSuchFile || result == TAV_NOT_FOUND))
    return uikit::Brevio_Fail(advice, {platform::GetFileName(path)});
  if (SetDamageError(locator, reason)) return false;
  return uikit::Brevio_Fail(msg::kCannotOpenInfobase, {WithoutFolder(reason, path)});
}

bool SetDamageError(const std::string& locator, const std::string& reason) {
  const std::string path(common::SplitUIL(locator).path);
  return ReportsDamage(reason, path) &&
         uikit::Brevio_Error(msg::kInfobaseIsIncomplete, {platform::GetFileName(path)});
}

std::string FindReadError(const tagTAVVIEW* view) {
  if (!view->paneDamage.empty()) return view->paneDamage;
  return CanReadDefinitions(view->infobase.get()) ? "" : Tav_GetErrorA();
}

std::string FindDamagedFile(tagTAV* infobase, const std::string& reason) {
  for (const std::string& locator : {GetLocator(infobase), GetMasterLocator(infobase)}) {
    const std::string path(common::SplitUIL(locator).path);
    if (ReportsDamage(reason, path)) return platform::GetFileName(path);
  }
  return {};
}

bool SetSaveError(tagTAV* infobase, const std::string& reason) {
  const std::string path(common::SplitUIL(GetLocator(infobase)).path);
  if (HasReason(reason, platform::kDiskFull))
    return uikit::Brevio_Fail(msg::kDiskIsFull, {platform::GetFileName(path)});
  if (const std::string damaged = FindDamagedFile(infobase, reason); !damaged.empty())
    return uikit::Brevio_Fail(msg::kCannotSaveDamagedInfobase, {damaged});
  return uikit::Brevio_Fail(msg::kCannotSaveInfobase, {WithoutFolder(reason, path)});
}

std::string FindLaterVersionMessage(const tagTAVVIEW* view) {
  if (!view || view->editing != EditingState::kNever) return {};
  tagTAV* const infobase = view->infobase.get();
  // If the infobase is only read-only because the user or this program has decided so, it must not be opened
  // for editing.
  uint32_t isWriteable = 0;
  Tav_SetReadOnly(infobase, false);
  Tav_IsWriteable(infobase, &isWriteable);
  if (isWriteable) return Tav_SetReadOnly(infobase, true), "";
  // Only an attempt to change something reveals the reason. There is no record with this number, so nothing
  // is locked.
  if (Tav_LockPageRecords(view->documentPage, UINT32_MAX, 1) == TAV_OK) return {};
  const std::string reason = Tav_GetErrorA();
  const std::string path(common::SplitUIL(GetLocator(infobase)).path);
  for (const std::string& text : common::GetMessageTranslations(msg::kCreatedWithLaterVersion)) {
    if (reason.starts_with(common::FormatText(text, std::array{common::Insert(path)})))
      return common::FormatText(text, std::array{common::Insert(platform::GetFileName(path))});
  }
  return {};
}

std::string GetShadowAdvice(const tagTAVVIEW* view) {
  // Don't check whether the text can be edited: a popup can be read-only although the infobase isn't.
  const bool needsShadow =
      view && !g_bBrixaHelp && (view->editing == EditingState::kNever || !(view->security & TAV_RIGHT_WRITE));
  const bool isShadow = needsShadow && !GetMasterLocator(view->infobase.get()).empty();
  return needsShadow && !isShadow && (Tav_GetSecurity(view->infobase.get()) & TAV_RIGHT_SHADOW) &&
                 FindReadError(view).empty()
             ? std::string(" ") + uikit::FastString(msg::kWriteIntoShadow)
             : "";
}

}  // namespace reader
