// A query template: a small form, and a text that says how what is filled in makes up a query. Files *.TEM
// and objects of the class "Query Template" hold the same bytes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace templates {

constexpr char kTemplateClass[] = "Query Template";
constexpr size_t kMaxItems = 255, kMaxEncodedText = 32768;

// Lengths are dialog units of "Helv" 8.
struct CDlgHdr {
  uint16_t firstVersion = 1, secondVersion = 1;
  uint16_t width = 300, height = 200;
  std::string caption = "Untitled";

  bool operator==(const CDlgHdr&) const = default;
};

struct CDlgItem {
  int16_t x = 0, y = 0, cx = 0, cy = 0;
  uint16_t id = 0;
  uint32_t style = 0;
  std::string className, text;

  bool operator==(const CDlgItem&) const = default;
};

struct TemplateFile {
  CDlgHdr header;
  std::vector<CDlgItem> items;  // in tab order
  std::string query, help;      // both are queries, in their author's language
  // The same in the stored form of queries. Empty: there is none, and the plain text holds.
  std::string encodedQuery, encodedHelp;

  bool operator==(const TemplateFile&) const = default;
};

enum class ReadResult { kRead, kNotATemplate, kTruncated };

// Encoded texts are taken only when both are there.
enum class EndCheck {
  kExact,    // and no third one behind them
  kLenient,  // whatever follows them, and also without the very last zero
};

// The versions are the caller's to judge.
ReadResult ReadTemplate(std::string_view bytes, TemplateFile* file, EndCheck endCheck = EndCheck::kExact);
// None for more than kMaxItems.
std::optional<std::string> WriteTemplate(const TemplateFile& file);

// One item, as the editor's clipboard holds it too. Taking fails when the bytes end inside it.
void AppendItem(std::string& bytes, const CDlgItem& item);
std::optional<CDlgItem> ReadNextItem(std::string_view& bytes);

}  // namespace templates
