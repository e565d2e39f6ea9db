/*
 * Finds out what kind of document some bytes or an address stand for, by a table of file
 * extensions, by signatures at the start of the data and by a search for HTML tags.
 * GuessContentType joins these: it looks up the extension first, then tries the picture
 * signatures, and last sorts the data into HTML, plain text, binary or PostScript. BeginsWithTag
 * instead skips what may precede the first element and compares just that one. The functions share
 * no state beyond constant tables, so they can be called in any order.
 */
#include "filters/html/web/content_types.h"

#include <algorithm>

#include "filters/html/syntax/character_classes.h"
#include "platform/metafile_header.h"

namespace html {
namespace {

using namespace std::string_view_literals;

// The table uses these constants too, because GuessContentType and IsPlainText compare its results
// with them.
constexpr std::string_view kHtmlType = "text/html", kPlainType = "text/plain",
                           kArchiveType = "multipart/related";

// clang-format off
constexpr std::pair<std::string_view, std::string_view> kTypes[] = {
    {kHtmlType, "htm html xhtml"}, {kPlainType, "txt text"}, {kArchiveType, "mhtml mht"},
    {"image/gif", "gif"}, {"image/jpeg", "jpg jpeg jpe jfif pjpeg pjp"}, {"image/tiff", "tif tiff"},
    {"image/x-MS-bmp", "bmp"}, {"image/x-cmu-raster", "ras"}, {"image/x-xbitmap", "xbm"}, {"image/x-xpixmap", "xpm"},
    {"image/x-xwindowdump", "xwd"}, {"image/x-portable-anymap", "pnm"}, {"image/x-portable-bitmap", "pbm"},
    {"image/x-portable-graymap", "pgm"}, {"image/x-portable-pixmap", "ppm"}, {"image/x-rgb", "rgb"},
    {"image/x-photo-cd", "pcd"}, {"image/x-png", "png"}, {"image/ief", "ief"},
    {"image/svg+xml", "svg"}, {"image/webp", "webp"},
    {"audio/x-wav", "wav"}, {"audio/x-pn-realaudio", "ra ram"}, {"audio/basic", "au snd"},
    {"audio/x-aiff", "aif aiff aifc"}, {"audio/x-mpeg", "mp2 mpa abs mpega"},
    {"video/mpeg", "mpeg mpg mpe mpv vbs mpegv"}, {"video/x-mpeg2", "mpv2 mpv2v"}, {"video/x-msvideo", "avi"},
    {"video/quicktime", "mov qt moov"},
    {"application/x-stuffit", "sit"}, {"application/x-zip-compressed", "zip"}, {"application/mac-binhex40", "hqx"},
    {"application/octet-stream", "exe bin"}, {"application/x-perl", "pl"}, {"x-world/x-vrml", "vrml"},
    {"application/rtf", "rtf"}, {"application/pdf", "pdf"}, {"application/x-tex", "tex"},
    {"application/x-latex", "latex"}, {"application/x-dvi", "dvi"}, {"application/x-texinfo", "texi texinfo"},
    {"application/fractals", "fif"}, {"application/x-shar", "shar"}, {"application/x-tar", "tar"},
    {"application/x-qtar", "qtar"}, {"application/x-cpio", "cpio"}, {"application/postscript", "ai eps ps"},
    {"application/x-csh", "csh"}, {"application/x-sh", "sh"}, {"application/x-tcl", "tcl"},
    {"application/x-javascript", "js mocha"}, {"application/x-ns-proxy-autoconfig", "pac"},
    {"application/x-compress", "z"}, {"application/x-gzip", "gz"}, {"x-conference/x-cooltalk", "ice"}};
// clang-format on

// Checks more than the first two letters, because a text can also begin with "BM".
bool IsBitmap(std::string_view head) {
  // The info header's size is stored here in four bytes, lowest first. A size below 256, such as
  // 40, leaves the upper three bytes zero, which ordinary text after "BM" doesn't.
  constexpr size_t kInfoSizeAt = 14;
  return head.size() > kInfoSizeAt + 4 && head.starts_with("BM") &&
         head.substr(kInfoSizeAt + 1, 3) == "\0\0\0"sv;
}

// Skips the byte order mark, blanks, the XML declaration and comments at the start of a page.
std::string_view SkipProlog(std::string_view text) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  while (true) {
    text = Trim(text);
    // An empty end mark means that nothing is left to skip. A comment or declaration that isn't
    // closed within the text stays in place, so the loop ends there too.
    const std::string_view end = text.starts_with("<!--") ? "-->" : text.starts_with("<?xml") ? "?>" : "";
    const size_t at = end.empty() ? text.npos : text.find(end);
    if (at == text.npos) return text;
    text.remove_prefix(at + end.size());
  }
}

}  // namespace

bool IsTextType(std::string_view contentType) {
  // Comparing only the beginning lets parameters follow, as in "text/html; charset=utf-8".
  return StartsWithIgnoringCase(contentType, "text/") ||
         StartsWithIgnoringCase(contentType, "application/xhtml+xml");
}

bool IsArchiveType(std::string_view contentType) {
  return StartsWithIgnoringCase(contentType, kArchiveType);
}

bool IsImageType(std::string_view contentType) {
  return StartsWithIgnoringCase(contentType, "image/");
}

std::string_view SwagContentTypeFromUrl(const Url& url) {
  if (url.path == "/") return kHtmlType;
  const std::string name = url.GetLastSegment();
  const size_t dot = name.rfind('.');
  if (dot == name.npos) return {};
  const auto start = name.begin() + dot + 1;
  // Ends at the first character that isn't a letter or digit. Only the last dot counts: "a.tar.gz"
  // gives "gz".
  const std::string_view extension(start, std::find_if_not(start, name.end(), IsAsciiAlphanumeric));
  // The pair is copied because TakeUntil shortens the list of extensions with each call. The
  // returned type still points to a literal, not to the copy or to `name`.
  for (auto [type, extensions] : kTypes) {
    while (!extensions.empty())
      if (common::EqualIgnoringAsciiCase(TakeUntil(extensions, " "), extension)) return type;
  }
  return {};
}

FileClass DetectFType(std::string_view head) {
  // A tag that starts in the last six bytes isn't found: "<hr>" alone is plain text, but "<hr>abc"
  // is HTML at position 0.
  constexpr size_t kUnseenEnd = 6;
  head = head.substr(0, kTypeDetectionSize);
  for (size_t i = 0; i + kUnseenEnd < head.size(); ++i) {
    for (const std::string_view tag : {"<h", "<title", "<body"})
      if (StartsWithIgnoringCase(head.substr(i), tag)) return FileClass::kHtml;
  }
  const auto isPlain = [](char c) { return (c >= ' ' && c <= '~') || c == '\t' || c == '\n' || c == '\r'; };
  // One byte outside ASCII, such as part of an accented letter in UTF-8, rules out plain text.
  // Empty data passes. PostScript is considered only after this test, so a purely ASCII file that
  // begins with "%!" is plain text.
  if (std::ranges::all_of(head, isPlain)) return FileClass::kPlainText;
  return head.size() > 3 && head.starts_with("%!") ? FileClass::kPostScript : FileClass::kBinary;
}

std::string_view GetPictureExtension(std::string_view head) {
  // The marks with a zero byte need the `sv` suffix. Without it, "MM\0*" would end at the zero and
  // match any text that begins with "MM".
  constexpr std::pair<std::string_view, std::string_view> kMarks[] = {
      {"\x89PNG\r\n\x1A\n", "png"}, {"\xFF\xD8\xFF", "jpg"}, {"GIF87a", "gif"}, {"GIF89a", "gif"},
      {"II*\0"sv, "tif"},           {"MM\0*"sv, "tif"}};
  for (const auto& [mark, extension] : kMarks)
    if (head.starts_with(mark)) return extension;
  if (IsBitmap(head)) return "bmp";
  if (platform::IsEnhancedMetafile(head)) return "emf";
  return platform::IsWindowsMetafile(head) ? "wmf" : "";
}

bool BeginsWithTag(std::string_view head, std::initializer_list<std::string_view> tags) {
  head = SkipProlog(head);
  return std::ranges::any_of(tags, [&](std::string_view tag) {
    // The next character must exist and end the name, so "<feed" doesn't match "<feedback>".
    return StartsWithIgnoringCase(head, tag) && head.size() > tag.size() &&
           !IsAsciiAlphanumeric(head[tag.size()]);
  });
}

bool IsFeed(std::string_view head) {
  return BeginsWithTag(
      head, {"<rss", "<feed", "<rdf:RDF", "<urlset", "<sitemapindex", "<opml", "<OpenSearchDescription"});
}

std::string GuessContentType(const Url& url, std::string_view head) {
  const std::string_view byName = SwagContentTypeFromUrl(url);
  // For a local file, other extensions don't decide: "photo.gif" with PNG data becomes
  // "image/png".
  if (byName == kHtmlType || byName == kPlainType || byName == kArchiveType ||
      (!byName.empty() && !url.IsFile()))
    return std::string(byName);
  // This precedes DetectFType, which would take a picture for HTML if its first bytes happened to
  // contain "<h". The subtype is the extension, so JPEG data gives "image/jpg", whereas the table
  // says "image/jpeg".
  if (const std::string_view picture = GetPictureExtension(head); !picture.empty())
    return "image/" + std::string(picture);
  switch (DetectFType(head)) {
    case FileClass::kHtml:
      return std::string(kHtmlType);
    case FileClass::kPlainText:
      return std::string(kPlainType);
    case FileClass::kBinary:
      return "binary/*";
    // Only kPostScript gets here.
    default:
      return "unknown/*";
  }
}

bool IsPlainText(std::string_view contentType, const Url& url, std::string_view head) {
  // An extension for plain text settles it, even if the text contains tags. Otherwise only kHtml
  // counts against it, because DetectFType reports text with non-ASCII letters as kBinary.
  return StartsWithIgnoringCase(contentType, kPlainType) &&
         (SwagContentTypeFromUrl(url) == kPlainType || DetectFType(head) != FileClass::kHtml);
}

}  // namespace html
