// An infobase that is created from markup, with two pages. All functions throw if the manager reports an
// error.
#pragma once

#include <string>
#include <vector>

#include "controls/document/testing/markup.h"
#include "manager/tav.h"

namespace document {

void RequireSuccess(int32_t managerCode);

// Class of objects that the library "testpictures" displays. Their data is the text "WIDTH HEIGHT", in twips.
constexpr char kTestPictureClass[] = "TestPicture";
// Registers the library "testpictures" as an object handler in the settings. Call this before the controls
// library starts.
void RegisterTestPictures();

class SampleInfobase {
 public:
  // Creates an infobase. The manager must be running. `defaultFormat` contains the settings of {char} for
  // text without a level.
  explicit SampleInfobase(const std::string& path, std::string_view defaultFormat = "size=240");
  // Opens an existing infobase, so that several users can work with it.
  struct Existing {};
  SampleInfobase(const std::string& path, Existing);
  ~SampleInfobase() { Tav_DestroySession(session_); }
  SampleInfobase(const SampleInfobase&) = delete;
  SampleInfobase& operator=(const SampleInfobase&) = delete;

  // These functions store the ID of the new item in `names`. Formats are given as the settings of {char} and
  // {para}.
  void AddLevel(const char* name, std::string_view charFormat, std::string_view paraFormat = "");
  void AddParaStyle(const char* name, std::string_view charFormat, std::string_view paraFormat = "");
  void AddCharStyle(const char* name, std::string_view charFormat);
  void AddLinkStyle(const char* name, std::string_view charFormat);
  void AddHighlighter(const char* name, std::string_view charFormat);
  void AddField(const char* name, std::string_view charFormat);
  void AddDestination(const char* name);
  void AddBookmark(const char* name);
  void AddGroup(const char* name);
  void AddPicture(const char* name, int32_t width, int32_t height);
  void SetLevel(const tagTAVID& level, std::string_view charFormat, std::string_view paraFormat = "");

  // Writes the records, saves the infobase, and creates the binder with its pages.
  void SetRecords(const std::vector<std::string>& records);
  void RunQuery(const char* query);
  void Write(tagTAVRECORD* record, std::string_view markup) const;

  // These functions use `otherPage`, so the changes appear to come from another window.
  tagTAVID GetRecordId(uint32_t index) const;
  void InsertRecordAfter(uint32_t index, std::string_view markup);
  void ReplaceRecord(uint32_t index, std::string_view markup);
  void Remove(uint32_t index);

  Names names;
  tagTAV* infobase = nullptr;
  tagTAVBINDER* binder = nullptr;
  tagTAVPAGE* page = nullptr;  // both pages contain all records
  tagTAVPAGE* otherPage = nullptr;

 private:
  void MakePages();

  tagTAVSESSION* session_ = nullptr;
  tagTAVCHARA defaultFormat_ = DefaultCharFormat();
};

}  // namespace document
