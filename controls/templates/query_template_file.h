// A query template: a small form, and a text that defines which query results from the contents of the form.
// Files with the extension TEM and objects of the class "Query Template" have the same format.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace templates {

constexpr char kTemplateClass[] = "Query Template";
constexpr size_t kMaxItems = 255, kMaxEncodedText = 32768;

// Lengths are dialog units for the 8-point font "Helv".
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

struct QueryTemplateFile {
  CDlgHdr header;
  std::vector<CDlgItem> items;  // in tab order
  std::string query, help;      // two queries, in the language of the template's author
  // The same queries in their stored form, which doesn't depend on the language. If these are empty, `query`
  // and `help` are used.
  std::string encodedQuery, encodedHelp;

  bool operator==(const QueryTemplateFile&) const = default;
};

enum class ReadResult { kRead, kNotATemplate, kTruncated };

// At the end of the data, a template can contain both queries again in their stored form. This value
// determines what may follow these stored queries. If they don't pass this check, or if one of them is
// missing, neither is read.
enum class EndCheck {
  kExact,    // no other text may follow them
  kLenient,  // anything may follow them, and the last zero byte may be missing
};

// The caller must check the version in the header.
ReadResult ReadTemplate(std::string_view bytes, QueryTemplateFile* file,
                        EndCheck endCheck = EndCheck::kExact);
// Returns nullopt if there are more than kMaxItems items.
std::optional<std::string> WriteTemplate(const QueryTemplateFile& file);

// These functions write and read a single item, for example for the clipboard of the template editor.
// `ReadNextItem` removes the item from `bytes`, and returns nullopt if the end of the item is missing.
void AppendItem(std::string& bytes, const CDlgItem& item);
std::optional<CDlgItem> ReadNextItem(std::string_view& bytes);

}  // namespace templates
