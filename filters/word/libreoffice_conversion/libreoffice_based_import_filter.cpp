// The library `wd2kin`, which contains the import filter that uses LibreOffice.
#include "filters/word/libreoffice_conversion/libreoffice_based_import_filter.h"

#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "filters/filter_framework_interface.h"
#include "filters/kit/file_and_path_utilities.h"
#include "filters/word/conversion/options.h"
#include "filters/word/model/file_recognition.h"
#include "filters/word/word.enu.h"
#include "platform/clock.h"
#include "platform/path.h"

namespace word::converter {
namespace {

constexpr char kVariant[] = "RTF::W2K", kTimeOut[] = "W2kConversionTimeout";
constexpr int64_t kRichTextFormat = 6;  // the number for Rich Text in Word's list of file formats for saving

// `LastResort`: this filter is slow, so it is only used for files that no other filter recognizes by their
// content.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "W2K", "", msg::kConvertedWord, "*.DOC",
     "{:LastResort=1}{Options:Stylesheet=0;OLE=1;NoEmptyRecord=1;Picture=1;NoStyleDefinitions=0;Revisions=0;"
     "W2kConversionTimeout=0;TXR=RTF::W2K;WSAF=6;KeepTempFilesDirectory=;"
     "UseDocumentBasedFileNamingForTempFiles=0;MergeLevels=1}"}};

constexpr Boxes kBoxes{.stylesOnly = 10178,
                       .noStyleDefinitions = 10179,
                       .pictures = 10181,
                       .embeddedObjects = 10180,
                       .noEmptyRecords = 10182,
                       .revisions = 10183};
constexpr int kTimeOutField = 10186;

// Returns the name of the filter that can import the file without a word processor, or an empty string if
// there is none. Ignores variants of filters, which are for special cases.
std::string FindOtherFilter(tagTOOLSESSION* tool, const std::string& file) {
  char** filters = nullptr;
  uint32_t count = 0;
  if (TavFlt_CreateToolListA(tool, FLTTYPE_FROM, "URL", FLTLIST_SORTED, &filters, nullptr, nullptr, &count) !=
      0)
    return {};
  const auto isNoOther = [](const char* name) {
    return !flt::IsMainFilter(name) || std::string_view(name) == kTools[0].name;
  };
  *std::remove_if(filters, filters + count, isNoOther) = nullptr;
  TavFlt_AutoDetectByEliminationA(tool, file.c_str(), filters);
  const std::string found = *filters ? *filters : "";
  TavFlt_DestroyToolListA(filters, nullptr, nullptr);
  return found;
}

// Registers the hidden variant of the RTF filter that imports the converted file. The variant also runs the
// filter "Remapper". This filter doesn't have to be registered here, because the framework does so.
void WriteVariant(tagTOOLSESSION* tool) {
  const uikit::Key key = tool->tools.GetSubkey(FLTTYPE_FROM).GetSubkey(kVariant);
  if (!key.Write("Hidden", "1") || !key.GetSubkey("ChainFlt\\Remapper").Write("", "0"))
    flt::Fail(TFERR_GENERAL);
}

}  // namespace

int32_t FromW2K::Parse(const std::string& path) {
  constexpr int32_t kPassedOn = 110;
  const std::string rtf = Convert2RTF(path);
  if (rtf.empty()) return TFERR_GENERAL;
  const int32_t result = ImportUsingFilter(rtf);
  return result == 0 || result == TFERR_CANCELLED || result == kPassedOn ? result : TFERR_GENERAL;
}

std::string FromW2K::Convert2RTF(const std::string& path) {
  constexpr uint64_t kStatusInterval = 200;
  const int64_t seconds =
      std::clamp<int64_t>(flt::FltOptGetInt(Options(), kTimeOut, 0), 0, UINT32_MAX / 1000);
  const tagFLTPOSINFO nowhere{.percent = UINT32_MAX};
  uint64_t lastStatus = 0;
  const auto whileWaiting = [&] {
    if (platform::GetMonotonicMilliseconds() - lastStatus < kStatusInterval) return;
    lastStatus = platform::GetMonotonicMilliseconds();
    SendStatus(0, &nowhere);
    // The application may not be notified if the status hasn't changed. So sending the status isn't enough to
    // find out whether the user has canceled the import.
    if (!ShouldContinue()) flt::Fail(TFERR_CANCELLED);
  };

  std::string rtf;
  LibreOfficeConverter::Result result = LibreOfficeConverter::kNotSaved;
  if (flt::FltOptGetInt(Options(), "WSAF", kRichTextFormat) == kRichTextFormat)
    result = office_.ConvertToRtf(path, static_cast<uint32_t>(seconds * 1000), whileWaiting, &rtf);
  if (result == LibreOfficeConverter::kDone && !KeepRtfFile(path, &rtf))
    result = LibreOfficeConverter::kNotSaved;
  if (result == LibreOfficeConverter::kMissing) ReportMissingOffice(path);
  constexpr std::pair<LibreOfficeConverter::Result, uint32_t> kMessages[] = {
      {LibreOfficeConverter::kNoFolder, msg::kNoConversionFolder},
      {LibreOfficeConverter::kNotOpened, msg::kWriterCannotOpen},
      {LibreOfficeConverter::kNotSaved, msg::kWriterCannotSave},
      {LibreOfficeConverter::kTimedOut, msg::kWriterTimedOut}};
  for (const auto& [failure, message] : kMessages)
    if (result == failure) FltLogMessage(message, {path, seconds});
  SendStatus(100, &nowhere);
  return result == LibreOfficeConverter::kDone ? rtf : "";
}

void FromW2K::ReportMissingOffice(const std::string& document) const {
  const std::string other = IsFastSaved(document) ? "" : FindOtherFilter(Tool(), document);
  if (other.empty()) return FltLogMessage(msg::kNoLibreOffice, {document});
  char name[FLT_NAME_SIZE];
  TavFlt_GetDescriptiveNameA(Tool(), FLTTYPE_FROM, other.c_str(), name);
  FltLogMessage(msg::kUseOtherFilter, {document, name});
}

bool FromW2K::KeepRtfFile(const std::string& document, std::string* rtfPath) const {
  namespace fs = std::filesystem;
  const std::string folder = platform::ToNativePath(flt::FltOptGetStr(Options(), "KeepTempFilesDirectory"));
  if (folder.empty()) return true;
  std::string kept = fs::path(folder) / (platform::GetFileName(document) + ".W2K");
  if (!flt::FltOptGetInt(Options(), "UseDocumentBasedFileNamingForTempFiles", 0)) {
    kept = fs::path(folder) / "W2KXXXXXX";
    const int file = mkstemp(kept.data());
    if (file < 0) return false;
    close(file);
  }
  std::error_code error;
  fs::rename(*rtfPath, kept, error);
  if (error == std::errc::cross_device_link)
    fs::copy_file(*rtfPath, kept, fs::copy_options::overwrite_existing, error);
  *rtfPath = kept;
  return !error;
}

int32_t FromW2K::ImportUsingFilter(const std::string& rtfPath) const {
  const std::string tool = flt::FltOptGetStr(Options(), "TXR", kVariant);
  const std::string options = "{Options:" + ListOptions(kBoxes, word::Options(Options())) + "}";
  tagFLTLINK* link = nullptr;
  int32_t result =
      TavFlt_LoadFromFilterA(Session(), tool.empty() ? kVariant : tool.c_str(), options.c_str(), &link);
  if (result == 0) result = TavFlt_ParseFileA(link, rtfPath.c_str());
  TavFlt_UnloadFromFilter(link);
  return result;
}

// Rejects plain text, because it can be imported without a word processor. Text with a "<" in the first four
// bytes is not rejected: it may be an XML document from Word, possibly with a byte order mark. If LibreOffice
// isn't installed, rejects all files, so that this filter isn't offered.
ISMYFILE IsMyFile(const flt::FileCall& call) {
  constexpr size_t kEnough = 8191;
  const std::string start = flt::ReadFileStart(call.file, kEnough).value_or("");
  const bool isPlainText = start.substr(0, 4).find('<') == start.npos &&
                           std::ranges::all_of(start, [](uint8_t byte) { return byte >= '\t'; });
  return isPlainText || FindOffice().empty() ? ISMYFILE_NO : ISMYFILE_UNDECIDED;
}

std::vector<flt::OptionPage> GetOptionPages(const tagFLTOPTDATA& data) {
  flt::OptionPage page = MakeOptionPage(data, 142, 10184, kBoxes);
  page.rows.push_back(flt::TextRow(kTimeOutField, kTimeOut, "0"));
  return {page};
}

}  // namespace word::converter

FLT_LIBRARY_WITH_KEYS(word::converter::kTools, word::converter::WriteVariant)
FLT_READER(, word::converter::FromW2K)
FLT_FILE_TEST(FromFlt, , word::converter::IsMyFile)
FLT_PAGES(FromFlt, , word::converter::GetOptionPages)
