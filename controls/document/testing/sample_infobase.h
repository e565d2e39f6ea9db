// An infobase made from markup, with two pages on it. Everything throws when the manager fails.
#pragma once

#include <string>
#include <vector>

#include "controls/document/testing/markup.h"
#include "manager/tav.h"

namespace document {

void RequireSuccess(int32_t managerCode);

// The class of objects that the module "testpictures" shows. Their bytes are "WIDTH HEIGHT", in twips.
constexpr char kTestPictureClass[] = "TestPicture";
// Enters that module into the settings; before the controls library starts.
void RegisterTestPictures();

class SampleInfobase {
 public:
  // The manager has been started. `normal` are the settings of {char} for text without a level.
  explicit SampleInfobase(const std::string& path, std::string_view defaultFormat = "size=240");
  // One that has been filled before, for several users.
  struct Existing {};
  SampleInfobase(const std::string& path, Existing);
  ~SampleInfobase() { Tav_DestroySession(session_); }
  SampleInfobase(const SampleInfobase&) = delete;
  SampleInfobase& operator=(const SampleInfobase&) = delete;

  // Each gives its name to `names`. Formats are the settings of {char} and {para}.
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

  // Writes the records, saves, and makes the binder with its pages.
  void SetRecords(const std::vector<std::string>& records);
  void RunQuery(const char* query);
  void Write(tagTAVRECORD* record, std::string_view markup) const;

  // These go through the other page, as the changes of another window do.
  tagTAVID GetRecordId(uint32_t index) const;
  void InsertRecordAfter(uint32_t index, std::string_view markup);
  void ReplaceRecord(uint32_t index, std::string_view markup);
  void Remove(uint32_t index);

  Names names;
  tagTAV* infobase = nullptr;
  tagTAVBINDER* binder = nullptr;
  tagTAVPAGE* page = nullptr;  // both have all records
  tagTAVPAGE* otherPage = nullptr;

 private:
  void MakePages();

  tagTAVSESSION* session_ = nullptr;
  tagTAVCHARA defaultFormat_ = DefaultCharFormat();
};

}  // namespace document
