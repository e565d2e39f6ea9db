// What the writers of both versions do with the codes that they get. Every record and paragraph ends with a
// hard return, popups become footnotes, and notes comments.
#pragma once

#include <map>
#include <memory>
#include <set>

#include "filters/wordperfect/writing/story.h"

namespace wp {

class Writer : public flt::FileWriter {
 public:
  using FileWriter::FileWriter;

 protected:
  // For each document.
  virtual std::unique_ptr<Encoder> MakeEncoder() = 0;

 private:
  struct Document {
    Document(std::unique_ptr<Encoder> encoder, flt::OutputFile& output);

    std::unique_ptr<Encoder> encoder;
    std::map<std::pair<Style::Kind, std::string>, Style> styles;  // by their names in small letters
    const Style* normal = nullptr;
    WorkFile text;
    Story body;
    std::optional<Story> sideText;
    SideText sideKind{};
    bool hasRecord = false, isInInformation = false;
    std::set<std::string> rejectedPictures;       // that have not been placed yet
    std::optional<size_t> notesInRejectedHeader;  // while its content is left out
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
  bool EndSideText();
  void DefineStyle(Style::Kind kind, const flt::Code& code);
  const Style* FindStyle(Style::Kind kind, std::string_view name) const;
  void StoreBody();
  Story& Current() { return document_->sideText ? *document_->sideText : document_->body; }

  std::optional<Document> document_;
};

}  // namespace wp
