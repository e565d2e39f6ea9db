// resource_compiler OUTPUT INPUT...
//
// Turns readable UTF-8 files into C++ constants behind the one function by which a library's resources are
// found. Texts come out in code page 1252. A "#" at the beginning of a line, or after a blank in a table,
// begins a comment.
//
// *.txt   numbered texts, one a line: number, blank, text. "\n" is a new line, "\\" a backslash;
//         double quotes around the whole text keep blanks at its ends. A name before the text, as in
//         "109 kCannotDelete '%1!s!' could not be deleted.", is what code calls it: strings.enu.txt has its
//         names in strings.enu.h, as msg::kCannotDelete. An OUTPUT that ends with ".h" is that header. A
//         German module takes only the names from *.enu.txt, for its *.forms.
// *.data  tables. "[NAME]" begins one; the items follow, in any number of lines:
//           "text"   the characters and a NUL; within quotes \" \\ \n and \xNN
//           'text'   the characters alone
//           12 0x1f  one byte; 1033:2 and 1252:4 are little-endian numbers of two and four bytes
//           word     the items that a line "word = items" gave this word last, in this file or one before it
// *.forms  dialogs, menus, key tables and pictures, and *.deu.words, their texts in German:
//         platform/desk/resources.h describes them. An OUTPUT with "deu4" in its name is a German module.
//
// OUTPUT.d names the files that were read, pictures too, for the build.
#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "resources/forms.h"
#include "resources/source.h"

namespace {

using namespace resources;

using Texts = std::map<uint32_t, std::string>;

// A name is written as constants are: kCannotDelete.
std::string TakeName(const std::string& row, size_t* at) {
  size_t end = *at;
  while (end < row.size() && isalnum(static_cast<unsigned char>(row[end]))) ++end;
  const bool isName = end > *at + 1 && end < row.size() && row[end] == ' ' && row[*at] == 'k' &&
                      isupper(static_cast<unsigned char>(row[*at + 1]));
  if (!isName) return "";
  const std::string name = row.substr(*at, end - *at);
  *at = end + 1;
  return name;
}

void ReadText(const std::string& row, Texts* texts, Names* names) {
  size_t at = 0;
  uint32_t number = 0;
  while (at < row.size() && row[at] >= '0' && row[at] <= '9') number = number * 10 + (row[at++] - '0');
  if (at == 0 || at == row.size() || row[at] != ' ') Fail("a number, a blank and a text expected");
  ++at;
  const std::string name = TakeName(row, &at);
  if (!name.empty() && !names->emplace(name, number).second) Fail("two texts with this name");
  std::string text;
  if (row[at] == '"' && row.back() == '"' && row.size() > at + 1) {
    const std::string inside = row.substr(at + 1, row.size() - at - 2);
    at = 0;
    text = ReadQuotedText(inside, &at, 0);
  } else {
    text = ReadQuotedText(row, &at, 0);
  }
  if (!texts->emplace(number, text).second) Fail("two texts with this number");
}

// Code is built anew only when a name has changed.
int WriteNames(const std::string& output, const Names& names) {
  std::ostringstream header;
  header << "// Made by resource_compiler from the texts beside it.\n#pragma once\n\n#include <cstdint>\n\n"
            "namespace msg {\n\n";
  for (const auto& [name, number] : names)
    header << "constexpr uint32_t " << name << " = " << number << ";\n";
  header << "\n}  // namespace msg\n";
  std::ifstream before(output);
  if (std::string(std::istreambuf_iterator<char>(before), {}) == header.str()) return 0;
  std::ofstream out(output);
  out << header.str();
  out.close();
  if (!out) std::cerr << "can't write " << output << '\n';
  return !out;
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
      *table += ReadQuotedText(row, &++at, c);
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

// A blank would end the path.
std::string InDependencies(const std::string& path) {
  std::string escaped;
  for (char c : path) {
    if (c == ' ' || c == '#') escaped += '\\';
    if (c == '$') escaped += '$';
    escaped += c;
  }
  return escaped;
}

}  // namespace

int main(int argc, char** argv) {
  Texts texts, englishTexts;
  Names names;
  Tables tables;
  std::vector<std::string> formFiles;
  const std::string output = argc > 1 ? argv[1] : "";
  const bool german = output.find("deu4", output.rfind('/') + 1) != std::string::npos;
  for (int i = 2; i < argc; ++i) {
    const std::string file = argv[i];
    if (file.ends_with(".forms") || file.ends_with(".words")) {
      formFiles.push_back(file);
      continue;
    }
    currentPosition = {file};
    std::ifstream in(file);
    if (!in) Fail("can't be read");
    const bool isTable = file.ends_with(".data"), isForNames = german && file.ends_with(".enu.txt");
    std::string* table = nullptr;
    for (std::string row; std::getline(in, row);) {
      ++currentPosition.line;
      if (row.empty() || row[0] == '#') continue;
      if (!isTable) {
        ReadText(row, isForNames ? &englishTexts : &texts, &names);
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

  if (output.ends_with(".h")) return WriteNames(output, names);
  const std::vector<std::string> pictures = CompileForms(formFiles, names, german, &tables);
  std::ofstream dependencies(output + ".d");
  dependencies << InDependencies(output) << ':';
  // The build takes a list without any file for a missing one.
  for (int i = 2; i < argc; ++i) dependencies << ' ' << InDependencies(argv[i]);
  for (const std::string& picture : pictures) dependencies << ' ' << InDependencies(picture);
  dependencies << '\n';

  std::ofstream out(output);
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
    std::cerr << "can't write " << output << '\n';
    return 1;
  }
}
