// A small infobase for tests, which contains an example of everything that a query can name.
#pragma once

#include <string>
#include <vector>

#include "manager/tav.h"
#include "platform/test_folder.h"

namespace query {

// The records, with their numbers, levels, texts and fields:
//
//   0  Book      Trees
//   1  Chapter   Why oaks?
//   2            The old oak tree sings. Red wine is legal.   City Rome, Year 1980, Date May 12, 1999;
//                                                             in the group Favourites
//   3            An ash tree and an x-ray image               City Paris, Year 1995; "ash" in Yellow
//   4  Chapter   Elms, mostly
//   5            A green elm dances in the ray of light       City New York, Title "singing birds"
//   6  Book      Bones
//   7  Chapter   Scans
//   8            A scan of the blue bone, x marks the oak     Year 2001
class QueryTestInfobase {
 public:
  explicit QueryTestInfobase(uint32_t flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS) {
    EXPECT_EQ(Tav_Initialize(0x409), TAV_OK);
    EXPECT_EQ(Tav_CreateSession(&session), TAV_OK);
    tav = Create("library.tav", flags);
    DefineItems();
    WriteRecords();
    const char* hits = "[include:[hitrecords][fulltext]]";
    EXPECT_EQ(Tav_CreateBinderA(tav, nullptr, 1, &hits, &page, &binder), TAV_OK) << Tav_GetErrorA();
  }
  ~QueryTestInfobase() {
    Tav_DestroySession(session);
    Tav_Terminate();
  }

  tagTAV* Create(const char* name, uint32_t flags, const char* passPhrase = "") const {
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    options.flags = flags;
    options.encryption = *passPhrase ? 1 : 0;
    strcpy(options.passPhrase, passPhrase);
    tagTAV* made = nullptr;
    EXPECT_EQ(Tav_CreateInfobaseA(session, name, &options, &made), TAV_OK) << Tav_GetErrorA();
    return made;
  }

  // Returns the numbers of the records that the binder's query finds, as digits in ascending order.
  std::string FindHitRecords() const {
    std::string digits;
    for (size_t number = 0; number < records_.size(); ++number) {
      uint32_t index = 0;
      int32_t flag = 1;
      if (Tav_FindRecordByID(page, &records_[number], &index, &flag) == TAV_OK && flag == 0)
        digits += static_cast<char>('0' + number);
    }
    return digits;
  }

  tagTAVSESSION* session = nullptr;
  tagTAV* tav = nullptr;
  tagTAVBINDER* binder = nullptr;
  tagTAVPAGE* page = nullptr;

 private:
  enum FieldType : uint32_t { kText = 1, kNumber = 2, kDate = 4 };

  void DefineItems() {
    tagTAVSTYLE style;
    tagTAVPARA para;
    tagTAVCHARA format;
    TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
    para.mask = format.mask = 0xFFFFFFFF;
    Check(Tav_AddLevelA(tav, "Book", "Normal Level", &style, &para, &format, nullptr, &book_));
    Check(Tav_AddLevelA(tav, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter_));
    Check(Tav_AddFieldA(tav, "City", kText, TAVFIELD_VALUE, &format, 0, nullptr, &city_));
    Check(Tav_AddFieldA(tav, "Title", kText, TAVFIELD_WORDS | TAVFIELD_POSITIONS, &format, 0, nullptr,
                        &title_));
    Check(Tav_AddFieldA(tav, "Year", kNumber, TAVFIELD_VALUE, &format, 0, nullptr, &year_));
    Check(Tav_AddFieldA(tav, "Date", kDate, TAVFIELD_VALUE, &format, 0, nullptr, &date_));
    Check(Tav_AddHighlighterA(tav, "Yellow", &format, nullptr, &yellow_));
    Check(Tav_AddGroupA(tav, "Favourites", nullptr, &favourites_));
  }

  void WriteRecords() {
    WriteHeading(book_, "Trees");
    WriteHeading(chapter_, "Why oaks?");
    BeginRecord();
    Write(TXR_GROUP, ToParameter(&favourites_), 1);
    Text("The old oak tree sings. Red wine is legal. ");
    WriteMarkedText(TXR_FIELD, city_, "Rome");
    WriteMarkedText(TXR_FIELD, year_, "1980");
    WriteMarkedText(TXR_FIELD, date_, "May 12, 1999");
    BeginRecord();
    Text("An ");
    WriteMarkedText(TXR_HIGHLIGHTER, yellow_, "ash");
    Text("tree and an x-ray image ");
    WriteMarkedText(TXR_FIELD, city_, "Paris");
    WriteMarkedText(TXR_FIELD, year_, "1995");
    WriteHeading(chapter_, "Elms, mostly");
    BeginRecord();
    Text("A green elm dances in the ray of light ");
    WriteMarkedText(TXR_FIELD, city_, "New York");
    WriteMarkedText(TXR_FIELD, title_, "singing birds");
    WriteHeading(book_, "Bones");
    WriteHeading(chapter_, "Scans");
    BeginRecord();
    Text("A scan of the blue bone, x marks the oak ");
    WriteMarkedText(TXR_FIELD, year_, "2001");
    EndRecord();
    Check(Tav_CommitA(tav, nullptr, nullptr));
  }

  static void Check(int32_t result) { EXPECT_EQ(result, TAV_OK) << Tav_GetErrorA(); }
  static uintptr_t ToParameter(const void* data) { return reinterpret_cast<uintptr_t>(data); }
  void Write(uint32_t token, uintptr_t value, uintptr_t secondValue = 0) {
    Check(Tav_WriteRecordA(record_, token, value, secondValue));
  }
  void Text(const char* text) { Write(TXR_TEXT, ToParameter(text), strlen(text)); }
  void EndRecord() {
    if (record_) Check(Tav_CloseRecord(record_, &records_.emplace_back()));
  }
  void BeginRecord() {
    EndRecord();
    Check(Tav_CreateRecord(tav, records_.empty() ? nullptr : &records_.back(), nullptr, &record_));
  }
  void WriteHeading(const tagTAVID& level, const char* text) {
    BeginRecord();
    Write(TXR_LEVEL_ID, ToParameter(&level));
    Write(TXR_CUSTOM_HEADING, 1);
    Text(text);
    Write(TXR_CUSTOM_HEADING, 0);
  }
  void WriteMarkedText(uint32_t token, const tagTAVID& item, const char* text) {
    Write(token, 1, ToParameter(&item));
    Text(text);
    Write(token, 0, ToParameter(&item));
    Text(" ");
  }

  tagTAVID book_, chapter_, city_, title_, year_, date_, yellow_, favourites_;
  tagTAVRECORD* record_ = nullptr;
  std::vector<tagTAVID> records_;
};

}  // namespace query
