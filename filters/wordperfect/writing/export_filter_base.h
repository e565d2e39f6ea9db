// The common part of the export filters for WordPerfect 5.1 and for WordPerfect 6 and later. Every record and
// paragraph ends with a hard return. Popups become footnotes, and notes become comments.
#pragma once

#include <map>
#include <memory>
#include <set>

#include "filters/wordperfect/writing/text_writer.h"

namespace wp {

class Writer : public flt::FileWriter {
 public:
  using FileWriter::FileWriter;

 protected:
  // Called for each document.
  virtual std::unique_ptr<DocumentEncoderBase> MakeEncoder() = 0;

 private:
  struct Document {
    Document(std::unique_ptr<DocumentEncoderBase> encoder, flt::OutputFile& output);

    std::unique_ptr<DocumentEncoderBase> encoder;
    std::map<std::pair<Style::Kind, std::string>, Style> styles;  // by kind and lowercase name
    const Style* normal = nullptr;
    OutputBuffer text;
    TextWriter body;
    std::optional<TextWriter> sideText;
    // A complete footnote, which is written when the text of its link is known.
    std::optional<TextWriter> pendingNote;
    SideText sideKind{};
    bool hasRecord = false, isInInformation = false;
    std::map<std::string, common::PictureSize> pictureSizes;  // natural sizes
    std::set<std::string> rejectedPictures;  // rejected pictures for which no message has been logged yet
    // The number of notes that are open in a rejected header or footer. Only set while the content of this
    // header or footer is being skipped.
    std::optional<size_t> notesInRejectedHeader;
    int32_t failure = 0;
  };

  int32_t BeginFile(const std::string& path) final;
  int32_t Write(const flt::Code& code) final;
  int32_t EndFile() final;

  int32_t DispatchCode(const flt::Code& code);
  bool IsSkipped(TFCODE code);
  std::optional<int32_t> WriteContent(const flt::Code& code);
  std::optional<int32_t> WriteMark(const flt::Code& code);
  std::optional<int32_t> WriteSideText(TFCODE code);
  std::optional<int32_t> WriteStyleCode(const flt::Code& code);
  std::optional<int32_t> WritePictureCode(const flt::Code& code);
  void BeginSideText(SideText kind);
  void EndSideText();
  void WritePendingNote(std::string_view linkText);
  // Returns false if the text was too long and had to be inserted in the body.
  bool AttachSideText(SideText kind, const TextWriter& side, std::string_view text);
  void DefineStyle(Style::Kind kind, const flt::Code& code);
  const Style* FindStyle(Style::Kind kind, std::string_view name) const;
  void FlushFinishedText();
  TextWriter& Current() { return document_->sideText ? *document_->sideText : document_->body; }

  std::optional<Document> document_;
};

}  // namespace wp
