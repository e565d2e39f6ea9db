// For tests: an infobase with the levels Part, Chapter and Section, and the fields Year, Date and Time.
#pragma once

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "manager/tav.h"

namespace controls {

class TestBook {
 public:
  static constexpr uint32_t kText = 0;  // depth of a record that isn't a heading
  struct Value {
    tagTAVID field;
    std::string text;
  };

  TestBook() {
    ExpectSuccess(Tav_Initialize(1033));
    ExpectSuccess(Tav_CreateSession(&session));
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS;
    ExpectSuccess(Tav_CreateInfobaseA(session, "book.tav", &options, &infobase));
    for (const char* name : {"Part", "Chapter", "Section"}) levels.push_back(AddLevel(name, "Normal Level"));
    tagTAVCHARA format;
    TAV_INIT(format);
    format.mask = 0xFFFFFFFF;
    constexpr uint32_t kIndexed = TAVFIELD_VALUE | TAVFIELD_OUTSIDE;
    ExpectSuccess(Tav_AddFieldA(infobase, "Year", 2, kIndexed, &format, 0, nullptr, &year));
    ExpectSuccess(
        Tav_AddFieldA(infobase, "Date", 4, kIndexed | TAVFIELD_YEARS_2000, &format, 0, nullptr, &date));
    ExpectSuccess(Tav_AddFieldA(infobase, "Time", 5, kIndexed, &format, 0, nullptr, &time));
  }
  ~TestBook() {
    Tav_DestroySession(session);
    Tav_Terminate();
  }

  static void ExpectSuccess(int32_t code) { EXPECT_EQ(code, 0) << Tav_GetErrorA(); }

  tagTAVID AddLevel(const char* name, const char* nextLevel) {
    tagTAVSTYLE style;
    tagTAVPARA para;
    tagTAVCHARA format;
    TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
    para.mask = format.mask = 0xFFFFFFFF;
    tagTAVID level = {};
    ExpectSuccess(Tav_AddLevelA(infobase, name, nextLevel, &style, &para, &format, nullptr, &level));
    return level;
  }

  // Adds a record after the one with the index `after` in `records`, or by default after the last one.
  tagTAVID Add(uint32_t depth, const std::string& text, const std::vector<Value>& values = {},
               size_t after = SIZE_MAX) {
    after = std::min(after, records.size() - 1);
    tagTAVRECORD* record = nullptr;
    ExpectSuccess(Tav_CreateRecord(infobase, records.empty() ? nullptr : &records[after], nullptr, &record));
    const auto write = [&](uint32_t token, auto a, uintptr_t b = 0) {
      ExpectSuccess(Tav_WriteRecordA(record, token, (uintptr_t)a, b));
    };
    if (depth != kText) write(TXR_LEVEL_ID, &levels[depth - 1]), write(TXR_CUSTOM_HEADING, 1);
    write(TXR_TEXT, text.data(), text.size());
    if (depth != kText) write(TXR_CUSTOM_HEADING, 0);
    for (const Value& value : values) {
      write(TXR_TEXT, " ", 1);
      write(TXR_FIELD, 1, reinterpret_cast<uintptr_t>(&value.field));
      write(TXR_TEXT, value.text.data(), value.text.size());
      write(TXR_FIELD, 0, reinterpret_cast<uintptr_t>(&value.field));
    }
    tagTAVID id = {};
    ExpectSuccess(Tav_CloseRecord(record, &id));
    records.insert(records.begin() + (after + 1), id);
    return id;
  }

  // Adds a heading or a text with a few words, some of which are "oak" or "ash".
  void AddRandomRecord(std::mt19937& random, uint32_t depth, size_t after = SIZE_MAX) {
    std::string text = "r" + std::to_string(records.size());
    for (uint32_t words = random() % 12; words > 0; --words)
      text += random() % 8 ? " leaf" : random() % 2 ? " oak" : " ash";
    Add(depth, text, {{year, std::to_string(1900 + random() % 100)}}, after);
  }

  // Adds headings and text. No level is skipped, and there is also text before the first heading.
  void AddRandomRecords(std::mt19937& random, int count) {
    for (uint32_t deepest = 0; count > 0; --count) {
      const uint32_t depth = records.empty() || random() % 3 == 0
                                 ? kText
                                 : std::min<uint32_t>(1 + random() % 5, std::min(deepest + 1, 3u));
      AddRandomRecord(random, depth);
      if (depth != kText) deepest = depth;
    }
    Save();
  }

  void Remove(size_t index) {
    ExpectSuccess(Tav_DestroyRecord(infobase, &records[index]));
    records.erase(records.begin() + index);
  }
  void Save() { ExpectSuccess(Tav_CommitA(infobase, nullptr, nullptr)); }
  void RunQuery(const char* query) { ExpectSuccess(Tav_ChangeQueryA(binder, query, nullptr, nullptr)); }

  // All pages that this function creates belong to the same binder.
  tagTAVPAGE* NewPage(const std::string& description) {
    const char* text = description.c_str();
    tagTAVPAGE* page = nullptr;
    ExpectSuccess(binder ? Tav_AddPageA(binder, text, &page)
                         : Tav_CreateBinderA(infobase, "", 1, &text, &page, &binder));
    return page;
  }

  tagTAVSESSION* session = nullptr;
  tagTAV* infobase = nullptr;
  tagTAVBINDER* binder = nullptr;
  std::vector<tagTAVID> levels, records;
  tagTAVID year = {}, date = {}, time = {};
};

}  // namespace controls
