#include <gtest/gtest.h>

#include <random>

#include "controls/templates/control_kinds.h"
#include "controls/templates/query_template_expansion.h"

namespace templates {
namespace {

using namespace std::string_literals;

const QueryTemplateFile kFile{{.width = 0x102, .height = 3, .caption = "C"},
                              {{-1, 2, 3, 4, 100, 0x500301C4, "Edit", "t"}},
                              "q",
                              "h",
                              "",
                              "a\0b"s};
const std::string kBytes =
    "TEM\0\1\0\1\0\1\2\1\3\0C\0\xFF\xFF\2\0\3\0\4\0d\0\xC4\1\3PEdit\0t\0q\0h\0\0\0a\0b\0\0"s;

TEST(QueryTemplateFile, HasExpectedBytes) {
  EXPECT_EQ(WriteTemplate(kFile), kBytes);
  QueryTemplateFile read;
  EXPECT_EQ(ReadTemplate(kBytes, &read), ReadResult::kRead);
  EXPECT_EQ(read, kFile);
  for (const std::string& bytes : {kBytes + "x\0\0"s, kBytes.substr(0, kBytes.size() - 1)}) {
    EXPECT_EQ(ReadTemplate(bytes, &read, EndCheck::kLenient), ReadResult::kRead);
    EXPECT_EQ(read, kFile);
    EXPECT_EQ(ReadTemplate(bytes, &read), ReadResult::kRead);
    EXPECT_EQ(read.help + read.encodedHelp, "h");
  }
  read.items.resize(kMaxItems + 1);
  EXPECT_FALSE(WriteTemplate(read));
}

TEST(QueryTemplateFile, IsNeverReadBeyondItsEnd) {
  const size_t plainEnd = kBytes.find("h\0"s) + 2;
  QueryTemplateFile read;
  std::mt19937 random(3);
  for (size_t size = 0; size < kBytes.size(); ++size) {
    std::vector<char> cut(kBytes.begin(), kBytes.begin() + static_cast<ptrdiff_t>(size));
    EXPECT_EQ(ReadTemplate({cut.data(), size}, &read), size < 4          ? ReadResult::kNotATemplate
                                                       : size < plainEnd ? ReadResult::kTruncated
                                                                         : ReadResult::kRead);
    for (int round = 0; size > 4 && round < 200; ++round) {
      cut[4 + random() % (size - 4)] = static_cast<char>(random() % 2 ? random() : 0);
      if (ReadTemplate({cut.data(), size}, &read) != ReadResult::kRead) continue;
      QueryTemplateFile again;
      ASSERT_EQ(ReadTemplate(*WriteTemplate(read), &again), ReadResult::kRead);
      ASSERT_EQ(again.items, read.items);
    }
  }
}

TEST(ControlKinds, AreFoundByClassAndId) {
  for (const KindInfo& info : AllKinds()) {
    EXPECT_EQ(FindKind({.id = info.lastId, .className = std::string(info.className)}), info.kind);
    EXPECT_EQ(&GetKindInfo(info.kind), &info);
  }
  EXPECT_EQ(FindKind({.id = 7, .className = "Edit"}), Kind::kEdit);
  EXPECT_FALSE(FindKind({.id = 5, .className = "Button"}));
  EXPECT_FALSE(FindKind({.id = 1, .className = "button"}));
}

TEST(Expansion, OmitsPartsWithoutInput) {
  const auto getValue = [](int id) {
    return ControlValue{id == 100 ? "oak" : id == 102 ? " " : "", id == 220 || id == 332};
  };
  const std::pair<const char*, const char*> kCases[] = {
      {"#e1#R2 and #E2#r2#R1!#R1", "oak!"},
      {"#R3 [Field City:#E3]#R3#E1", "oak"},  // the field #E3 contains only a blank, and counts as empty
      {"#R121a#R121 #R120b#R120 #R233c#R233 #R201d#R201", "a  c "},
      {"#R2a#R1b#R1c#R3d#R2e#R3f", "f"},
      {"#R50a#R50 #3 #E #x1 #", "a #3 #E #x1 #"},
      {"#E4294967297#R99999999999999999999a#E0", "a"},
  };
  for (const auto& [text, query] : kCases) EXPECT_EQ(ExpandTemplate(text, getValue).query, query) << text;

  const QueryTemplateExpansion edited = ExpandTemplate("#E1#R2 [F f:#E2]#R2", getValue, 101);
  EXPECT_EQ(edited.query, "oak [F f:]");
  EXPECT_EQ(edited.editedStart, 9u);

  std::string many;
  while (many.size() < 300000) many += "#E1";
  EXPECT_EQ(
      ExpandTemplate(many, [](int) { return ControlValue{std::string(kMaxExpansion, 'a')}; }).query.size(),
      kMaxExpansion);
}

TEST(Expansion, FindsRangeWithoutEnd) {
  for (const char* text : {"", "#E1#R2 #R1a#R1 #R2", "#R1a#r01#R1b#R1", "#R #Rx",
                           "#R1a#R1#R2 and [Field City: #E2 | Rome]", "#E1 #R101 not draft"})
    EXPECT_FALSE(FindRangeWithoutEnd(text)) << text;
  for (const char* text : {"#R2[Field City: #E2] draft", "#R2#E2 #E1", "#R1#R2a#R1b", "#R2a#R2#R2#R3a#R3"})
    EXPECT_EQ(FindRangeWithoutEnd(text), 2) << text;
}

}  // namespace
}  // namespace templates
