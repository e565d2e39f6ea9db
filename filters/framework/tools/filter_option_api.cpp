// C functions that read and write options. They return strings in buffers that the caller provides.
#include <cstdlib>

#include "filters/framework/tools/tool_session.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/option_string.h"

using namespace flt;

tagFLTOPTREAD* TavFlt_OpenParseOptA(const uikit::Key* key, const char* options) {
  OptionReader reader;
  CatchExceptions(nullptr, [&] {
    reader = OpenOptions(key, ToStringView(options));
    return 0;
  });
  return reader.release();
}

void TavFlt_CloseParseOpt(tagFLTOPTREAD* reader) {
  delete reader;
}

int32_t TavFlt_OptGetIntA(tagFLTOPTREAD* reader, const char* name, int32_t otherwise) {
  int32_t number = otherwise;
  CatchExceptions(nullptr, [&] { return number = FltOptGetInt(reader, ToStringView(name), otherwise); });
  return number;
}

int32_t TavFlt_OptGetStrA(tagFLTOPTREAD* reader, const char* name, const char* otherwise, char* buffer,
                          uint32_t size) {
  return TavFlt_OptGetSectionStrA(reader, nullptr, name, otherwise, buffer, size);
}

int32_t TavFlt_OptGetSectionStrA(tagFLTOPTREAD* reader, const char* section, const char* name,
                                 const char* otherwise, char* buffer, uint32_t size) {
  return CatchExceptions(nullptr, [&] {
           const auto text = reader ? reader->Read(ToStringView(section), ToStringView(name)) : std::nullopt;
           if (buffer && (text || otherwise)) FltStrNCopy(buffer, text ? *text : otherwise, size);
           return text.has_value();
         }) == 1;
}

int32_t TavFlt_OptFindSectionA(tagFLTOPTREAD* reader, const char* section) {
  return CatchExceptions(nullptr, [&] { return FltOptFindSection(reader, ToStringView(section)); }) == 1;
}

int32_t TavFlt_OptGetNextEntryA(tagFLTOPTREAD* reader, char* key, char* value, uint32_t size) {
  const std::optional<OptionEntry> entry = FltOptGetNextEntry(reader);
  if (entry && key) FltStrNCopy(key, entry->name, size);
  if (entry && value) FltStrNCopy(value, entry->text, size);
  return entry.has_value();
}

int32_t TavFlt_OptWriteSectionA(tagFLTOPTWRITE* writer, const char* section, int32_t deleteFirst) {
  return writer ? CatchExceptions(nullptr,
                                  [&] { return writer->BeginSection(ToStringView(section), deleteFirst); })
                : TFERR_PARAMETER;
}

int32_t TavFlt_OptWriteEntryA(tagFLTOPTWRITE* writer, const char* name, const char* text) {
  return writer ? CatchExceptions(nullptr,
                                  [&] { return writer->WriteEntry(ToStringView(name), ToStringView(text)); })
                : TFERR_PARAMETER;
}

int32_t TavFlt_OptWriteIntA(tagFLTOPTWRITE* writer, const char* name, int32_t number) {
  return writer ? CatchExceptions(nullptr, [&] { return writer->WriteInt(ToStringView(name), number); })
                : TFERR_PARAMETER;
}

int32_t TavFlt_NewOptionStringA(const char* options, char** copy) {
  if (!copy) return TFERR_PARAMETER;
  return CatchExceptions(nullptr, [&] {
    if (options) *copy = framework::Duplicate(options);
    return 0;
  });
}

int32_t TavFlt_StripPassPhrasesA(const char* options, char** copy) {
  return CatchExceptions(nullptr, [&] {
    return TavFlt_NewOptionStringA(options ? StripPassPhrases(options).c_str() : nullptr, copy);
  });
}

void TavFlt_DestroyOptionStringA(char* copy) {
  free(copy);
}
