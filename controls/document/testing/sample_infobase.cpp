#include "controls/document/testing/sample_infobase.h"

#include <stdexcept>

#include "uikit/base/handler_library.h"

namespace document {
namespace {

constexpr tagTAVSTYLE kNoNextStyle{sizeof kNoNextStyle};

// The manager takes formats by their address.
template <class Format>
const Format* At(const Format& format) {
  return &format;
}

}  // namespace

void Must(int32_t managerCode) {
  if (managerCode != TAV_OK) throw std::runtime_error(Tav_GetErrorA());
}

void RegisterTestPictures() {
  uikit::ObjectHandlersKey().Sub(kTestPictureClass).Write({}, "testpictures.dll");
}

SampleInfobase::SampleInfobase(const std::string& path, std::string_view normal)
    : normal_(CharFormatOf(normal, DefaultCharFormat())) {
  const tagTAVCREATEOPTIONSA options{.size = sizeof options, .flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS};
  Must(Tav_CreateSession(&session_));
  Must(Tav_CreateInfobaseA(session_, path.c_str(), &options, &infobase));
  SetLevel({}, "");
}

SampleInfobase::SampleInfobase(const std::string& path, Existing) {
  constexpr uint32_t kShared = 2;
  const tagTAVOPENOPTIONSA options{.size = sizeof options, .access = kShared};
  Must(Tav_CreateSession(&session_));
  Must(Tav_OpenInfobaseA(session_, path.c_str(), &options, &infobase));
  MakePages();
}

void SampleInfobase::SetLevel(const tagTAVID& level, std::string_view character, std::string_view paragraph) {
  Must(Tav_WriteLevelA(infobase, &level, &kNoNextStyle, At(ParaFormatOf(paragraph, DefaultParaFormat())),
                       At(CharFormatOf(character, normal_))));
}

void SampleInfobase::AddLevel(const char* name, std::string_view character, std::string_view paragraph) {
  Must(Tav_AddLevelA(infobase, name, "Normal Level", &kNoNextStyle,
                     At(ParaFormatOf(paragraph, DefaultParaFormat())), At(CharFormatOf(character, normal_)),
                     nullptr, &names[name]));
}

void SampleInfobase::AddParaStyle(const char* name, std::string_view character, std::string_view paragraph) {
  Must(Tav_AddParaStyleA(infobase, name, &kNoNextStyle, At(ParaFormatOf(paragraph, DefaultParaFormat())),
                         At(CharFormatOf(character, normal_)), nullptr, &names[name]));
}

void SampleInfobase::AddCharStyle(const char* name, std::string_view character) {
  Must(Tav_AddCharStyleA(infobase, name, At(CharFormatOf(character)), nullptr, &names[name]));
}

void SampleInfobase::AddLinkStyle(const char* name, std::string_view character) {
  Must(Tav_AddLinkStyleA(infobase, name, At(CharFormatOf(character)), nullptr, &names[name]));
}

void SampleInfobase::AddHighlighter(const char* name, std::string_view character) {
  Must(Tav_AddHighlighterA(infobase, name, At(CharFormatOf(character)), nullptr, &names[name]));
}

void SampleInfobase::AddField(const char* name, std::string_view character) {
  constexpr uint32_t kText = 1;
  Must(Tav_AddFieldA(infobase, name, kText, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, At(CharFormatOf(character)), 0,
                     nullptr, &names[name]));
}

void SampleInfobase::AddDestination(const char* name) {
  Must(Tav_AddDestinationA(infobase, name, nullptr, &names[name]));
}

void SampleInfobase::AddBookmark(const char* name) {
  Must(Tav_AddBookmarkA(infobase, name, nullptr, &names[name]));
}

void SampleInfobase::AddGroup(const char* name) {
  Must(Tav_AddGroupA(infobase, name, nullptr, &names[name]));
}

void SampleInfobase::AddPicture(const char* name, int32_t width, int32_t height) {
  const std::string bytes = std::to_string(width) + " " + std::to_string(height);
  tagTAVOBJECT* object = nullptr;
  Must(Tav_CreateObjectA(infobase, kHandlerObjectsClass, name, TAVOBJECT_WRITE, nullptr, &names[name],
                         &object));
  Must(Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())));
  Must(Tav_CloseObject(object));
  Must(Tav_WritePropertyA(infobase, &names[name], 1, kHandlerProperty, kTestPictureClass,
                          sizeof kTestPictureClass));
}

void SampleInfobase::Write(tagTAVRECORD* record, std::string_view markup) const {
  TokenSink sink(
      [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
        Must(Tav_WriteRecordA(static_cast<tagTAVRECORD*>(user), token, a, b));
        return 1;
      },
      record);
  SendMarkup(markup, sink, names);
}

void SampleInfobase::Fill(const std::vector<std::string>& records) {
  tagTAVRECORD* record = nullptr;
  Must(Tav_CreateRecord(infobase, nullptr, nullptr, &record));
  for (const std::string& markup : records) {
    if (&markup != &records.front()) Must(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0));
    Write(record, markup);
  }
  Must(Tav_CloseRecord(record, nullptr));
  Must(Tav_CommitA(infobase, nullptr, nullptr));
  MakePages();
}

void SampleInfobase::MakePages() {
  const char* const all = "[include:[partition][universe][fulltext][highlight][tag][isreconciled]]";
  Must(Tav_CreateBinderA(infobase, "", 1, &all, &page, &binder));
  Must(Tav_AddPageA(binder, all, &otherPage));
}

void SampleInfobase::Ask(const char* query) {
  Must(Tav_ChangeQueryA(binder, query, nullptr, nullptr));
}

tagTAVID SampleInfobase::IdAt(uint32_t index) const {
  tagTAVID id{};
  Must(Tav_GetRecordID(otherPage, index, &id));
  return id;
}

void SampleInfobase::InsertAfter(uint32_t index, std::string_view markup) {
  tagTAVRECORD* record = nullptr;
  Must(Tav_CreatePageRecord(otherPage, At(IdAt(index)), nullptr, &record, nullptr));
  Write(record, markup);
  Must(Tav_CloseRecord(record, nullptr));
}

void SampleInfobase::Rewrite(uint32_t index, std::string_view markup) {
  tagTAVRECORD* record = nullptr;
  Must(Tav_OpenPageRecord(otherPage, At(IdAt(index)), &record));
  Write(record, markup);
  Must(Tav_CloseRecord(record, nullptr));
}

void SampleInfobase::Remove(uint32_t index) {
  Must(Tav_DestroyPageRecord(otherPage, At(IdAt(index))));
}

}  // namespace document
