// HtmlIO: the import filters for pages on disk and on the web.
#include "filters/html/html.enu.h"
#include "filters/html/option_pages.h"
#include "filters/html/reading/web_page_importer.h"
#include "filters/html/syntax/character_classes.h"
#include "filters/html/unescaped_text_writer.h"
#include "filters/html/web/content_types.h"
#include "filters/kit/entry_point_macros.h"

namespace html {
namespace {

constexpr char kDefaults[] =
    "{Options:MaxDocs=10;MaxOutput=500;HistoryCount=10;Source=1;Browser=;RequestInterval=15;Email=;"
    "InlineImages=1;FollowLinks=1;LevelsDeep=0;AnyHost=1;ImageLinks=1;BinaryLinks=0;XParentURLs=0;"
    "XSiblingURLs=0;Depth=0;XBasis=1;DocRecord=0;UrlNote=1;AddTitle=1;TitleSize=30;H1Size=24;H2Size=20;"
    "H3Size=14;H4Size=12;H5Size=10;H6Size=10;DefFile=;FixedFont=Courier New;PropFont=Times New Roman;"
    "HttpUser=;HttpPasswd=;FtpUser=;FtpPasswd=;FtpAnonymous=1;MergeLevels=1}";

// The first options in each row override those in `kDefaults`. For pages on disk, AnyHost=0 leaves out the
// web pages that they link to, and UrlNote=0 leaves out the notes that say where the files were stored.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "HTMLLocal", "", msg::kHtmlLocal, msg::kHtmlFiles, "{:URL=0}{Options:AnyHost=0;UrlNote=0}",
     kDefaults},
    {FLTTYPE_FROM, "HTMLRemote", "", msg::kHtmlWeb, msg::kHtmlFiles, "{:URL=1}", kDefaults},
};

ISMYFILE IsMyFile(const flt::FileCall& call) {
  constexpr size_t kMaxProlog = 16 << 10;  // maximum distance of the first tag from the start; some pages
                                           // begin with a long license
  if (IsAddress(call.file)) return ISMYFILE_YES;
  // Web archives can't be imported, but they are accepted so that this filter can tell the user what to do.
  // Otherwise, they would be imported as unreadable plain text.
  if (IsArchiveType(SwagContentTypeFromUrl(Url::FromFilePath(call.file)))) return ISMYFILE_YES;
  const std::string head = flt::ReadFileStart(call.file, kMaxProlog).value_or("");
  if (BeginsWithTag(head, {"<!DOCTYPE HTML", "<HTML", "<TITLE"})) return ISMYFILE_YES;
  return head.empty() ? ISMYFILE_NO : ISMYFILE_UNDECIDED;
}

// Returns the position of the matching prefix, counted from 1. If no prefix matches, returns the number of
// prefixes plus 1, or 0 for an empty text.
uint32_t FindStart(std::string_view text, std::initializer_list<std::string_view> starts) {
  const auto found =
      std::ranges::find_if(starts, [&](auto start) { return StartsWithIgnoringCase(text, start); });
  return text.empty() ? 0 : static_cast<uint32_t>(found - starts.begin() + 1);
}

TAVFLT_SCHEME GetSchemeType(std::string_view url) {
  return TAVFLT_SCHEME(FindStart(url, {"file://", "http://", "https://", "ftp://", "gopher://"}));
}

TAVFLT_MIME GetTavFltMimeType(std::string_view type) {
  return TAVFLT_MIME(FindStart(type, {"application/", "audio/", "image/", "text/", "video/"}));
}

int32_t TellFileInfo(const flt::FileCall& call, tagTAVFLT_FILE_INFO* info) {
  *info = {.scheme = GetSchemeType(call.file)};
  const std::optional<Url> address = ToAddress(call.file);
  if (!address) return TFERR_GENERAL;
  const Response answer = WebClient(ReaderOptions(call.options).web).GetUrlInfo(*address, [](auto, auto&) {});
  if (answer.failure) return TFERR_GENERAL;
  info->size = static_cast<uint32_t>(std::min<uint64_t>(answer.size.value_or(0), UINT32_MAX));
  info->mime = GetTavFltMimeType(answer.contentType);
  if (std::tm t; answer.modified && gmtime_r(&*answer.modified, &t)) {
    info->modified = {uint16_t(t.tm_year + 1900), uint16_t(t.tm_mon + 1), uint16_t(t.tm_wday),
                      uint16_t(t.tm_mday),        uint16_t(t.tm_hour),    uint16_t(t.tm_min),
                      uint16_t(t.tm_sec)};
  }
  return 0;
}

}  // namespace
}  // namespace html

FLT_LIBRARY(html::kTools)
FLT_READER(, html::HTMLFromFilter)
FLT_WRITER(, html::HTMLToFilter)
FLT_FILE_TEST(FromFlt, , html::IsMyFile)
FLT_FILE_INFO(, html::TellFileInfo)
FLT_PAGES(FromFlt, , html::GetOptionPages)
