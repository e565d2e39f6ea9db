// Creates an infobase, writes some records, runs a query, prints the results and changes one of the records.
// If the suite is installed, build this program as follows:
//
//   lib=/usr/local/lib/brixa
//   g++ -std=c++20 -I/usr/local/include/brixa garden.cpp $lib/tavmgr4.so -Wl,-rpath,$lib -o garden
#include <cstdio>
#include <cstdlib>

#include "manager/tav.h"

struct Token {
  uint32_t code;
  uintptr_t a, b;
};
static uintptr_t At(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}
static Token Text(const char* words) {
  return {TXR_TEXT, At(words), strlen(words)};
}
static void Check(int32_t result) {
  if (result == TAV_OK) return;
  fprintf(stderr, "%s\n", Tav_GetErrorA());
  exit(1);
}
static int Print(void*, uint32_t code, uintptr_t a, uintptr_t b) {
  if (code == TXR_DATA_BLOCK) printf("\n%.*s: ", static_cast<int>(b), reinterpret_cast<const char*>(a));
  if (code == TXR_TEXT) printf("%.*s", static_cast<int>(b), reinterpret_cast<const char*>(a));
  if (code == TXR_SPAN_A) printf("*");  // at the beginning and the end of each hit
  return 1;
}
static int Copy(void* record, uint32_t code, uintptr_t a, uintptr_t b) {
  Check(Tav_WriteRecordA(static_cast<tagTAVRECORD*>(record), code, a, b));
  return 1;
}

int main() {
  tagTAVSESSION* session;
  tagTAV* garden;
  Check(Tav_Initialize(0x409));
  Check(Tav_CreateSession(&session));
  Check(Tav_CreateInfobaseA(session, "garden.tav", nullptr, &garden));

  // Headings need a level. Levels, fields, link destinations and formats must be defined before the text can
  // use them. The format of a level must set every member; other formats set only the members that they
  // change.
  tagTAVSTYLE style;
  tagTAVPARA para;
  tagTAVCHARA large, italic, underlined;
  TAV_INIT(style), TAV_INIT(para), TAV_INIT(large), TAV_INIT(italic), TAV_INIT(underlined);
  para.mask = large.mask = 0xFFFFFFFF;
  para.spaceBefore = 200;  // 20 twips are one point
  strcpy(large.fontName, "Times New Roman");
  large.fontSize = 320;
  large.textColor = large.backColor = TAVCOLOR_SPECIAL;  // the reader's default colors; 0 would be black
  italic.mask = TAVCHAR_ITALIC;
  italic.italic = 1;
  underlined.mask = TAVCHAR_UNDERLINE;
  underlined.underline = 1;
  tagTAVID chapter, plant, roses, jump;
  Check(Tav_AddLevelA(garden, "Chapter", "Normal Level", &style, &para, &large, nullptr, &chapter));
  Check(Tav_AddFieldA(garden, "Plant", 1, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, &italic, 0, nullptr, &plant));
  Check(Tav_AddDestinationA(garden, "Roses", nullptr, &roses));
  Check(Tav_AddLinkStyleA(garden, "Jump", &underlined, nullptr, &jump));

  uint8_t target[17];
  tagTAVLINKA link;
  TAV_INIT(link);
  strcpy(link.typeName, "Jump");
  link.data = target;
  link.dataLength = static_cast<uint32_t>(At(Tav_CompressID(target, &roses)) - At(target));

  // clang-format off
  const Token kRecords[] = {
      {TXR_LEVEL_ID, At(&chapter)}, {TXR_CUSTOM_HEADING, 1}, Text("Summer"), {TXR_CUSTOM_HEADING, 0},
      {TXR_RECORD_BREAK},
      {TXR_JUMPDEST, At(&roses)}, {TXR_FIELD, 1, At(&plant)}, Text("Roses"), {TXR_FIELD, 0, At(&plant)},
      Text(" want water in the evening."),
      {TXR_RECORD_BREAK},
      {TXR_LEVEL_ID, At(&chapter)}, {TXR_CUSTOM_HEADING, 1}, Text("Winter"), {TXR_CUSTOM_HEADING, 0},
      {TXR_RECORD_BREAK},
      Text("No water now, whatever is said of "), {TXR_LINK, At(&link), At(&jump)}, Text("roses"), {TXR_LINK}, Text("."),
  };
  // clang-format on
  tagTAVRECORD* record;
  Check(Tav_CreateRecord(garden, nullptr, nullptr, &record));
  for (const Token& token : kRecords) Check(Tav_WriteRecordA(record, token.code, token.a, token.b));
  Check(Tav_CloseRecord(record, nullptr));
  Check(Tav_CommitA(garden, nullptr, nullptr));

  const char* hits = "[include:[hitrecords][fullheading][kwic,3]]";
  tagTAVPAGE* page;
  tagTAVBINDER* binder;
  tagTAVCOUNT count;
  TAV_INIT(count);
  Check(Tav_CreateBinderA(garden, "water", 1, &hits, &page, &binder));
  Check(Tav_GetCount(page, &count));
  printf("%u records have it.", count.view);
  Check(Tav_ReadPageRecordsA(page, 0, count.view, Print, nullptr));
  printf("\n");

  // Other users may change records at the same time. So first open the record, which locks it until you save,
  // and then read its current text. The new text replaces all of the old one.
  tagTAVID id;
  Check(Tav_AddPageA(binder, "[include:[hitrecords][fulltext]]", &page));
  Check(Tav_GetRecordID(page, 0, &id));
  Check(Tav_OpenPageRecord(page, &id, &record));
  Check(Tav_ReadPageRecordsA(page, 0, 1, Copy, record));
  const Token more = Text(" So do beans.");
  Check(Tav_WriteRecordA(record, more.code, more.a, more.b));
  Check(Tav_CloseRecord(record, nullptr));
  Check(Tav_CommitA(garden, nullptr, nullptr));
  Tav_Terminate();
}
