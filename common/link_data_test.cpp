/*
 * Compares links with stored bytes written out by hand, in both directions. Each sample is also
 * read at every shorter length, which shows where a truncation becomes an error, and lengths above
 * the limits must be refused.
 */
#include "common/link_data.h"

#include <gmock/gmock.h>

namespace common {
namespace {

using namespace std::string_literals;
using enum LinkType;

Bytes BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

TEST(LinkData, UsesStoredFormatAndRejectsTruncatedData) {
  const struct {
    LinkData link;
    std::string fixed, rest;  // the stored data, in two parts; it can be read even if `rest` is truncated
  } kCases[] = {
      {{.type = kJump, .id = {5}}, "\2\5"},
      {{.type = kData, .id = {5}}, "\2\5"},
      {{.type = kQuery, .query = "a\0b"s, .showsOnlyHits = true}, "\1", "a\0b"s},
      {{.type = kObject, .id = {5}, .fitsWindow = true}, "\2\5\1"},
      {{.type = kInterJump, .infobaseId = {7}, .locator = "law", .name = "top"}, "\2\7\3\0law\3top"s},
      {{.type = kInterQuery, .locator = "law", .query = "oak"}, "\0\3\0law\3\0oak\0"s},
      {{.type = kInterObject, .locator = "l", .name = "map", .className = "X", .fitsWindow = true},
       "\0\1\0l\1X\3map\1"s},
      {{.type = kEndNote, .query = "oak", .text = "On", .width = 0x102, .height = 3}, "\2\1\3\0\2On"s, "oak"},
      {{.type = kPopup, .text = "On", .width = 0x102, .height = 3}, "", "\2\1\3\0On"s},
      {{.type = kWeb, .text = "http://x"}, "", "http://x"},
  };
  for (const auto& [link, fixed, rest] : kCases) {
    SCOPED_TRACE(GetLinkTypeName(link.type));
    const std::string data = fixed + rest;
    EXPECT_THAT(WriteLinkData(link).value(), testing::ElementsAreArray(BytesOf(data)));
    EXPECT_EQ(ReadLinkData(MakeLink(link.type, BytesOf(data))), link);
    // A cut within `fixed` must fail, and a cut within `rest` must succeed. For a popup `fixed` is
    // empty, because even data too short for its size can be read.
    for (size_t size = 0; size < data.size(); ++size) {
      const std::vector<uint8_t> cut(data.begin(), data.begin() + size);
      EXPECT_EQ(ReadLinkData(link.type, cut).has_value(), size >= fixed.size()) << size;
    }
  }
}

TEST(LinkData, RejectsInvalidLengths) {
  const std::string longText(70000, 'x');
  // After the one-byte ID, the locator claims 0xFFFF, or 65535, bytes. The 70000 bytes that follow
  // would be enough, so only the limit of 511 can cause the failure.
  EXPECT_FALSE(ReadLinkData(kInterJump, BytesOf("\0\xFF\xFF"s + longText)));
  // Here the locator is empty, and the name has a length of 0x80, or 128, one more than allowed.
  EXPECT_FALSE(ReadLinkData(kInterJump, BytesOf("\0\0\0\x80"s + longText)));
  EXPECT_FALSE(WriteLinkData({.type = kInterQuery, .query = longText}));
  EXPECT_EQ(FindLinkType("END note"), kEndNote);
}

}  // namespace
}  // namespace common
