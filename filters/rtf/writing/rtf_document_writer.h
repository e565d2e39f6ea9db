// Converts a document from codes to RTF. The tables of fonts, colors and styles must precede the text, but
// are complete only after it. Therefore, all parts are collected in buffers, which are combined at the end.
#pragma once

#include <deque>

#include "filters/kit/filter.h"
#include "filters/rtf/writing/object_writer.h"

namespace rtf {

class RtfDocumentWriter {
 public:
  RtfDocumentWriter(const flt::CFilter& filter, flt::OutputFile& output, bool spellsOutCellStyles);

  int32_t Write(const flt::Code& code);
  // Ends everything that is still open, and writes the output file.
  void FinishDocument();

 private:
  enum class Kind { kBody, kHeader, kNote };
  struct OpenStory {
    OpenStory(Kind kind, Document& document, RtfTextBuffer& out)
        : kind(kind), out(out), story(document, out) {}

    Kind kind;
    RtfTextBuffer& out;
    ParagraphWriter story;
  };

  // These functions return TFERR_NOT_HANDLED for codes that they don't support.
  int32_t WriteContent(const flt::Code& code);
  int32_t WriteFormat(const flt::Code& code);
  int32_t WriteLink(const flt::Code& code);
  int32_t WriteObject(const flt::Code& code);
  int32_t WriteNestedText(const flt::Code& code);
  int32_t WriteInformation(const flt::Code& code);

  ParagraphWriter& Current() { return stories_.back().story; }
  RtfTextBuffer& GetTextBuffer() { return isInInformation_ ? information_ : Current().Run(); }
  void BeginLink(std::string instruction, const char* style);
  int32_t BeginDocumentProperty(std::string_view propertyWord);
  int32_t EndDocumentProperty();
  int32_t BeginHeader(std::string_view headerWord);
  int32_t BeginNote();
  int32_t EndStory(Kind kind);
  void Generate(uintptr_t valueKind);

  const flt::CFilter& filter_;
  flt::OutputFile& output_;
  Document document_;
  RtfTextBuffer information_, headers_, body_;
  ObjectWriter pictures_, embedded_;
  std::deque<OpenStory> stories_;  // the body, followed by the header, footer or note that is open
  bool isInInformation_ = false;
};

}  // namespace rtf
