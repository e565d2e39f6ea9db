// resource_compiler OUTPUT INPUT...
//
// Turns readable UTF-8 files into C++ constants behind the one function by which a library's resources are
// found. Texts come out in code page 1252. A "#" at the beginning of a line, or after a blank in a table,
// begins a comment.
//
// *.txt   numbered texts, one a line: number, blank, text. "\n" is a new line, "\\" a backslash;
//         double quotes around the whole text keep blanks at its ends.
// *.data  tables. "[NAME]" begins one; the items follow, in any number of lines:
//           "text"   the characters and a NUL; within quotes \" \\ \n and \xNN
//           'text'   the characters alone
//           12 0x1f  one byte; 1033:2 and 1252:4 are little-endian numbers of two and four bytes
//           word     the items that a line "word = items" gave this word last, in this file or one before it
#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <map>
#include <string>
#include <vector>

#include "platform/code_page.h"

namespace {

std::string file;
int line = 0;

[[noreturn]] void Fail(const std::string& what) {
  std::cerr << file << ':' << line << ": " << what << '\n';
  exit(1);
}

// Takes one character off the text and gives its code in the code page.
uint8_t TakeCharacter(const std::string& text, size_t* at) {
  const auto first = static_cast<uint8_t>(text[(*at)++]);
  if (first < 0x80) return first;
  int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : -1;
  if (more < 0) Fail("not UTF-8");
  uint32_t code = first & (0x3F >> more);
  for (; more > 0; --more) {
    if (*at >= text.size() || (text[*at] & 0xC0) != 0x80) Fail("not UTF-8");
    code = code << 6 | (text[(*at)++] & 0x3F);
  }
  if (const uint8_t character = platform::FromUnicode(code, 0)) return character;
  Fail("a character that code page 1252 lacks");
}

// Converts up to the closing quote, or up to the end when there is none to look for.
std::string TakeText(const std::string& text, size_t* at, char quote) {
  std::string bytes;
  while (*at < text.size() && text[*at] != quote) {
    if (text[*at] != '\\') {
      bytes += static_cast<char>(TakeCharacter(text, at));
      continue;
    }
    const char escaped = *at + 1 < text.size() ? text[*at + 1] : 0;
    *at += 2;
    if (escaped == 'n') {
      bytes += '\n';
    } else if (escaped == '\\' || escaped == '"' || escaped == '\'') {
      bytes += escaped;
    } else if (escaped == 'x' && *at + 2 <= text.size()) {
      bytes += static_cast<char>(std::stoi(text.substr(*at, 2), nullptr, 16));
      *at += 2;
    } else {
      Fail("unknown escape");
    }
  }
  if (quote) {
    if (*at == text.size()) Fail("a quote is missing");
    ++*at;
  }
  return bytes;
}

using Texts = std::map<uint32_t, std::string>;
using Tables = std::map<std::string, std::string>;

void ReadText(const std::string& row, Texts* texts) {
  size_t at = 0;
  uint32_t number = 0;
  while (at < row.size() && row[at] >= '0' && row[at] <= '9') number = number * 10 + (row[at++] - '0');
  if (at == 0 || at == row.size() || row[at] != ' ') Fail("a number, a blank and a text expected");
  ++at;
  std::string text;
  if (row[at] == '"' && row.back() == '"' && row.size() > at + 1) {
    const std::string inside = row.substr(at + 1, row.size() - at - 2);
    at = 0;
    text = TakeText(inside, &at, 0);
  } else {
    text = TakeText(row, &at, 0);
  }
  if (!texts->emplace(number, text).second) Fail("two texts with this number");
}

Tables words;  // the items that stand behind a word

std::string TakeWord(const std::string& row, size_t* at) {
  const size_t start = std::min(row.find_first_not_of(" \t", *at), row.size());
  *at = std::min(row.find_first_of(" \t", start), row.size());
  return row.substr(start, *at - start);
}

void ReadItems(const std::string& row, std::string* table) {
  for (size_t at = 0; at < row.size();) {
    const char c = row[at];
    if (c == ' ' || c == '\t') {
      ++at;
    } else if (c == '#') {
      return;
    } else if (c == '"' || c == '\'') {
      *table += TakeText(row, &++at, c);
      if (c == '"') *table += '\0';
    } else if (c >= '0' && c <= '9') {
      size_t used = 0;
      const unsigned long value = std::stoul(row.substr(at), &used, row.compare(at, 2, "0x") == 0 ? 16 : 10);
      at += used;
      int width = 1;
      if (at + 1 < row.size() && row[at] == ':') {
        width = row[at + 1] - '0';
        at += 2;
      }
      if ((width != 1 && width != 2 && width != 4) || value >> (8 * width)) Fail("number does not fit");
      for (int i = 0; i < width; ++i) *table += static_cast<char>(value >> (8 * i));
    } else {
      const std::string word = TakeWord(row, &at);
      const auto items = words.find(word);
      if (items == words.end())
        Fail("'" + word + "' is neither a text nor a number, nor a word given before");
      *table += items->second;
    }
  }
}

// "word = items". Items never begin with an equals sign.
bool ReadDefinition(const std::string& row) {
  size_t at = 0;
  const std::string word = TakeWord(row, &at);
  if (TakeWord(row, &at) != "=") return false;
  std::string items;
  ReadItems(row.substr(at), &items);
  words[word] = items;
  return true;
}

void WriteBytes(std::ostream& out, const std::string& bytes) {
  out << '"';
  for (char c : bytes) {
    char octal[8];
    snprintf(octal, sizeof octal, "\\%03o", static_cast<unsigned char>(c));
    if (c >= ' ' && c < 0x7f && c != '"' && c != '\\' && c != '?') {
      out << c;
    } else {
      out << octal;
    }
  }
  out << '"';
}

}  // namespace

int main(int argc, char** argv) {
  Texts texts;
  Tables tables;
  for (int i = 2; i < argc; ++i) {
    file = argv[i];
    line = 0;
    std::ifstream in(file);
    if (!in) Fail("can't be read");
    const bool isTable = file.ends_with(".data");
    std::string* table = nullptr;
    for (std::string row; std::getline(in, row);) {
      ++line;
      if (row.empty() || row[0] == '#') continue;
      if (!isTable) {
        ReadText(row, &texts);
      } else if (row[0] == '[') {
        auto [entry, isNew] = tables.emplace(row.substr(1, row.find(']') - 1), "");
        if (!isNew) Fail("two tables with this name");
        table = &entry->second;
      } else if (ReadDefinition(row)) {
        continue;
      } else if (table) {
        ReadItems(row, table);
      } else {
        Fail("[NAME] expected first");
      }
    }
  }

  std::ofstream out(argc > 1 ? argv[1] : "");
  out << "// Made by resource_compiler.\n"
         "#include <algorithm>\n#include <cstring>\n#include <iterator>\n\n"
         "#include \"platform/resource.h\"\n\nnamespace {\n\n"
         "struct Text {\n  uint32_t number;\n  uint32_t size;\n  const char* bytes;\n};\n"
         "constexpr Text kTexts[] = {\n";
  for (const auto& [number, text] : texts) {
    out << "    {" << number << ", " << text.size() << ", ";
    WriteBytes(out, text);
    out << "},\n";
  }
  out << "    {0xFFFFFFFF, 0, \"\"},\n};\n"
         "struct Table {\n  const char* name;\n  size_t size;\n  const char* bytes;\n};\n"
         "constexpr Table kTables[] = {\n";
  for (const auto& [name, table] : tables) {
    out << "    {\"" << name << "\", " << table.size() << ", ";
    WriteBytes(out, table);
    out << "},\n";
  }
  out << "    {\"\", 0, \"\"},\n};\n\n}  // namespace\n\n"
         "extern \"C\" __attribute__((visibility(\"default\"))) const uint8_t* Module_FindResource(\n"
         "    const char* name, uint32_t number, size_t* size) {\n"
         "  if (name) {\n"
         "    for (const Table& table : kTables) {\n"
         "      if (!*table.name || strcmp(name, table.name) != 0) continue;\n"
         "      *size = table.size;\n"
         "      return reinterpret_cast<const uint8_t*>(table.bytes);\n"
         "    }\n"
         "    return nullptr;\n"
         "  }\n"
         "  const Text* text = std::lower_bound(std::begin(kTexts), std::end(kTexts) - 1, number,\n"
         "                                      [](const Text& t, uint32_t n) { return t.number < n; });\n"
         "  if (text->number != number) return nullptr;\n"
         "  *size = text->size;\n"
         "  return reinterpret_cast<const uint8_t*>(text->bytes);\n"
         "}\n";
  out.close();
  if (!out) {
    std::cerr << "can't write " << (argc > 1 ? argv[1] : "(no output named)") << '\n';
    return 1;
  }
}
