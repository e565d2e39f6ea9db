/*
 * Wraps a session of the manager and one infobase for tests. Items such as styles and pictures are
 * added first, and their IDs are collected in `names`, which Write() needs to resolve the markup.
 * SetRecords() then stores the text, commits it and creates the binder with its two pages. Queries
 * and the functions that change single records need these pages, so they come last. Failures of
 * the manager become exceptions.
 */
#include "controls/document/testing/sample_infobase.h"

#include <stdexcept>

#include "uikit/base/loaded_object_handler.h"

namespace document {
namespace {

constexpr tagTAVSTYLE kNoNextStyle{sizeof kNoNextStyle};

// Returns a pointer to a temporary format, because the functions of the manager take formats by address.
template <class Format>
const Format* At(const Format& format) {
  // The temporary lives until the end of the full expression, so use the result directly as an
  // argument of a call. A stored pointer would dangle.
  return &format;
}

}  // namespace

void RequireSuccess(int32_t managerCode) {
  // The text is fetched immediately, before another call to the manager can replace it.
  if (managerCode != TAV_OK) throw std::runtime_error(Tav_GetErrorA());
}

void RegisterTestPictures() {
  uikit::ObjectHandlersKey().GetSubkey(kTestPictureClass).Write({}, "testpictures.dll");
}

SampleInfobase::SampleInfobase(const std::string& path, std::string_view defaultFormat)
    : defaultFormat_(ParseCharFormat(defaultFormat, DefaultCharFormat())) {
  const tagTAVCREATEOPTIONSA options{.size = sizeof options, .flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS};
  RequireSuccess(Tav_CreateSession(&session_));
  RequireSuccess(Tav_CreateInfobaseA(session_, path.c_str(), &options, &infobase));
  // Needs `defaultFormat_`, which the initializer list has already set, and an open infobase. The
  // pages stay null until SetRecords() runs.
  SetLevel({}, "");
}

SampleInfobase::SampleInfobase(const std::string& path, Existing) {
  constexpr uint32_t kShared = 2;
  const tagTAVOPENOPTIONSA options{.size = sizeof options, .access = kShared};
  RequireSuccess(Tav_CreateSession(&session_));
  RequireSuccess(Tav_OpenInfobaseA(session_, path.c_str(), &options, &infobase));
  // The records already exist, so the pages can be made at once. `names` is not filled for an
  // existing infobase, and `defaultFormat_` keeps its initial value rather than the one the
  // infobase was created with.
  MakePages();
}

// Changes the level with this ID, whereas AddLevel() creates a new one. The sample's default
// format is the base for the character settings in both.
void SampleInfobase::SetLevel(const tagTAVID& level, std::string_view charFormat,
                              std::string_view paraFormat) {
  RequireSuccess(Tav_WriteLevelA(infobase, &level, &kNoNextStyle,
                                 At(ParseParaFormat(paraFormat, DefaultParaFormat())),
                                 At(ParseCharFormat(charFormat, defaultFormat_))));
}

void SampleInfobase::AddLevel(const char* name, std::string_view charFormat, std::string_view paraFormat) {
  // The manager stores the new ID directly in `names`, so add an item before writing markup that
  // refers to it.
  RequireSuccess(Tav_AddLevelA(infobase, name, "Normal Level", &kNoNextStyle,
                               At(ParseParaFormat(paraFormat, DefaultParaFormat())),
                               At(ParseCharFormat(charFormat, defaultFormat_)), nullptr, &names[name]));
}

void SampleInfobase::AddParaStyle(const char* name, std::string_view charFormat,
                                  std::string_view paraFormat) {
  RequireSuccess(Tav_AddParaStyleA(infobase, name, &kNoNextStyle,
                                   At(ParseParaFormat(paraFormat, DefaultParaFormat())),
                                   At(ParseCharFormat(charFormat, defaultFormat_)), nullptr, &names[name]));
}

void SampleInfobase::AddCharStyle(const char* name, std::string_view charFormat) {
  // Unlike levels and paragraph styles, this passes no base format, so the sample's default format
  // does not become part of the style. The same holds for link styles, highlighters and fields.
  RequireSuccess(Tav_AddCharStyleA(infobase, name, At(ParseCharFormat(charFormat)), nullptr, &names[name]));
}

void SampleInfobase::AddLinkStyle(const char* name, std::string_view charFormat) {
  RequireSuccess(Tav_AddLinkStyleA(infobase, name, At(ParseCharFormat(charFormat)), nullptr, &names[name]));
}

void SampleInfobase::AddHighlighter(const char* name, std::string_view charFormat) {
  RequireSuccess(Tav_AddHighlighterA(infobase, name, At(ParseCharFormat(charFormat)), nullptr, &names[name]));
}

void SampleInfobase::AddField(const char* name, std::string_view charFormat) {
  constexpr uint32_t kText = 1;
  RequireSuccess(Tav_AddFieldA(infobase, name, kText, TAVFIELD_WORDS | TAVFIELD_OUTSIDE,
                               At(ParseCharFormat(charFormat)), 0, nullptr, &names[name]));
}

void SampleInfobase::AddDestination(const char* name) {
  RequireSuccess(Tav_AddDestinationA(infobase, name, nullptr, &names[name]));
}

void SampleInfobase::AddBookmark(const char* name) {
  RequireSuccess(Tav_AddBookmarkA(infobase, name, nullptr, &names[name]));
}

void SampleInfobase::AddGroup(const char* name) {
  RequireSuccess(Tav_AddGroupA(infobase, name, nullptr, &names[name]));
}

void SampleInfobase::AddPicture(const char* name, int32_t width, int32_t height) {
  // The object handler reads this text back with "%d %d". A picture of 300 x 200 is stored as the
  // 7 bytes "300 200", without a terminating zero.
  const std::string bytes = std::to_string(width) + " " + std::to_string(height);
  tagTAVOBJECT* object = nullptr;
  RequireSuccess(Tav_CreateObjectA(infobase, kHandlerObjectsClass, name, TAVOBJECT_WRITE, nullptr,
                                   &names[name], &object));
  RequireSuccess(Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())));
  RequireSuccess(Tav_CloseObject(object));
  // This property names the class whose handler displays the object. Its size includes the
  // terminating zero, so it is 12 bytes here.
  RequireSuccess(Tav_WritePropertyA(infobase, &names[name], 1, kHandlerProperty, kTestPictureClass,
                                    sizeof kTestPictureClass));
}

void SampleInfobase::Write(tagTAVRECORD* record, std::string_view markup) const {
  // The sink passes each token to the record, which it receives as `user`. An error leaves through
  // the exception, not through the returned value.
  TokenSink sink(
      [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
        RequireSuccess(Tav_WriteRecordA(static_cast<tagTAVRECORD*>(user), token, a, b));
        return 1;
      },
      record);
  SendMarkup(markup, sink, names);
}

void SampleInfobase::SetRecords(const std::vector<std::string>& records) {
  tagTAVRECORD* record = nullptr;
  RequireSuccess(Tav_CreateRecord(infobase, nullptr, nullptr, &record));
  for (const std::string& markup : records) {
    // Comparing addresses finds the first element even if several records have the same markup.
    // Three records get two breaks, and an empty list gets none.
    if (&markup != &records.front()) RequireSuccess(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0));
    Write(record, markup);
  }
  // The record must be closed before the commit, and the pages are created after it, when all
  // records are stored.
  RequireSuccess(Tav_CloseRecord(record, nullptr));
  RequireSuccess(Tav_CommitA(infobase, nullptr, nullptr));
  MakePages();
}

void SampleInfobase::MakePages() {
  const char* const all = "[include:[partition][universe][fulltext][highlight][tag][isreconciled]]";
  // The binder comes with its first page, and the second is added to the same binder with the same
  // query. Both pointers are overwritten, so a copy taken before another call refers to the
  // earlier page.
  RequireSuccess(Tav_CreateBinderA(infobase, "", 1, &all, &page, &binder));
  RequireSuccess(Tav_AddPageA(binder, all, &otherPage));
}

void SampleInfobase::RunQuery(const char* query) {
  RequireSuccess(Tav_ChangeQueryA(binder, query, nullptr, nullptr));
}

tagTAVID SampleInfobase::GetRecordId(uint32_t index) const {
  // The index is a position in `otherPage` at the time of the call. Inserting or removing records
  // can shift it, so keep the ID rather than the index to follow a record.
  tagTAVID id{};
  RequireSuccess(Tav_GetRecordID(otherPage, index, &id));
  return id;
}

void SampleInfobase::InsertRecordAfter(uint32_t index, std::string_view markup) {
  tagTAVRECORD* record = nullptr;
  // The temporary ID lives until this call returns, which is long enough to find the position.
  // Unlike SetRecords(), this and the next two functions do not commit.
  RequireSuccess(Tav_CreatePageRecord(otherPage, At(GetRecordId(index)), nullptr, &record, nullptr));
  Write(record, markup);
  RequireSuccess(Tav_CloseRecord(record, nullptr));
}

void SampleInfobase::ReplaceRecord(uint32_t index, std::string_view markup) {
  tagTAVRECORD* record = nullptr;
  // Opens the existing record instead of creating one; writing and closing work as for an
  // insertion.
  RequireSuccess(Tav_OpenPageRecord(otherPage, At(GetRecordId(index)), &record));
  Write(record, markup);
  RequireSuccess(Tav_CloseRecord(record, nullptr));
}

void SampleInfobase::Remove(uint32_t index) {
  RequireSuccess(Tav_DestroyPageRecord(otherPage, At(GetRecordId(index))));
}

}  // namespace document
