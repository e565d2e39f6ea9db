#pragma once

#include <algorithm>

#include "filters/html/reading/web_page_importer.h"
#include "filters/html/syntax/character_classes.h"
#include "filters/kit/testing/filter_fixture.h"

namespace html {

// a picture of one pixel
inline const std::string kGif("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 35);

inline std::string ReplaceAll(std::string text, std::string_view search, std::string_view replacement) {
  for (size_t at = 0; (at = text.find(search, at)) != text.npos; at += replacement.size())
    text.replace(at, search.size(), replacement);
  return text;
}

// Returns the first ID in the text, or an empty string. An ID consists of random digits, or of a file name
// and a checksum.
inline std::string_view FindId(std::string_view text) {
  constexpr std::string_view kRandom = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx", kSum = "-xxxxxxxxxxxxxxxx";
  const auto fits = [&](size_t at, std::string_view form) {
    return at < text.size() &&
           std::ranges::equal(text.substr(at, form.size()), form, [](char c, char wanted) {
             return wanted == '-' ? c == '-' : HexValue(c) >= 0;
           });
  };
  for (size_t at = 0; (at = text.find('-', at)) != text.npos; ++at) {
    if (at >= 8 && fits(at - 8, kRandom)) return text.substr(at - 8, kRandom.size());
    if (!fits(at, kSum)) continue;
    size_t start = at;
    while (start > 0 && (IsAsciiAlphanumeric(text[start - 1]) || text[start - 1] == '.')) --start;
    return text.substr(start, at - start + kSum.size());
  }
  return {};
}

// Replaces the IDs with A, B, C... in the order in which they appear.
inline std::string ShortenIds(std::string text) {
  std::string_view id;
  for (char letter = 'A'; !(id = FindId(text)).empty(); ++letter)
    text = ReplaceAll(text, std::string(id), {&letter, 1});
  return text;
}

class HtmlBench : public flt::FilterFixture {
 protected:
  HtmlBench() {
    printer_.hiddenCodes.insert({TF_DEFINE_LEVEL_STYLE, TF_DEFINE_PARA_STYLE, TFX_UNHANDLED_DATA,
                                 TF_OK_BRIXA_OBJECT, TF_OK_CLASS_OBJECT});
  }

  // Imports a file or address, and returns the codes after the first record break. Their names are shortened:
  // "|" is a new record, and AT is a destination. Pages get no titles unless the options request them.
  std::string Import(const std::string& source, const std::string& options = "") {
    std::string all = "{Options:" + options;
    for (const std::string name : {"UrlNote", "AddTitle"})
      if (options.find(name) == options.npos) all += ";" + name + "=0";
    all += "}";
    std::string codes = ShortenIds(ReadFile<HTMLFromFilter>(source, all));
    for (const auto& [what, by] : std::initializer_list<std::pair<std::string, std::string>>{
             {folder_, ""},
             {"RECORD_NEW", "|"},
             {"JUMP_LINK({style='Jump' destination=", "JUMP("},
             {"'})", "')"},
             {", 'Web')", ")"},
             {"WWW_URL_LINK", "WEB"},
             {"JUMPDEST", "AT"},
             {"CHARFORMAT", "CHAR"},
             {"PARAFORMAT", "PARA"},
             {"BRIXA_OBJECT", "OBJECT"},
             {"BEGIN_CELL({})", "CELL"},
             {"BEGIN_", ""}})
      codes = ReplaceAll(codes, what, by);
    for (const char* gap : {"PARA({spaceBefore=180}) ", "PARA({spaceBefore=280}) ", "spaceBefore=180 ",
                            " spaceBefore=180", " spaceBefore=280"})
      if (hidesGaps_) codes = ReplaceAll(codes, gap, "");
    return codes.substr(codes.starts_with("| ") ? 2 : 0);
  }
  std::string ImportPage(const std::string& page, std::string options = "") {
    if (page.find("<title>") != page.npos && options.find("AddTitle") == options.npos)
      options += ";AddTitle=1";
    return Import(WriteTestFile("page.html", page), options);
  }
  // Returns the logged messages, except notices.
  std::vector<std::string> TakeProblems() {
    std::vector<std::string> log = TakeLog();
    std::erase_if(log, [](const std::string& line) { return line.find("HTML:4000") != line.npos; });
    for (std::string& line : log) line = ReplaceAll(line, folder_, "");
    return log;
  }

  bool hidesGaps_ = true;  // leaves the space between paragraphs out of the codes
};

}  // namespace html
