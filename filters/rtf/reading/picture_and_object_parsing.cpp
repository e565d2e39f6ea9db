// The part of Parser that reads pictures, shapes and embedded objects. A document contains each of them in
// several forms, and only one of these is imported.
#include <algorithm>
#include <utility>

#include "filters/rtf/reading/parser.h"
#include "filters/rtf/rtf.enu.h"

namespace rtf::reading {

// Reads the group that this word begins, such as a picture or a shape. Returns false if the rest of the group
// must be skipped.
bool Parser::ReadObjectDestination(const Token& word) {
  switch (word.word) {
    case Word::kPicture:
      if (!IsContentVisible()) return false;
      return ReadPlacedPicture(), true;
    case Word::kPreferredPicture:
      return ReadPreferredPicture(), true;
    case Word::kStandInPicture:
      return !std::exchange(skipsFallback_, false);
    case Word::kShape:
      CurrentGroup().objectsBeforeShape = objectCount_;
      return true;
    case Word::kShapeInstructions:
      // LibreOffice also marks a picture or text box as deleted if only the text next to it has been deleted.
      EnterShape().characters.isDeleted = false;
      return ReadRestOfGroup(), true;
    case Word::kShapeProperty:
      return CurrentGroup().isInShape;
    case Word::kPropertyName:
      shapeProperty_ = ToName(CollectText());
      return true;
    case Word::kPropertyValue: {
      const std::string property = std::exchange(shapeProperty_, {});
      if (property == "gtextUNICODE" && !isInHeader_) return ReadTextBox(true), true;
      if (property != "pib") return false;
      EnterShapeContent();
      return ReadRestOfGroup(), true;
    }
    case Word::kTextBox:
      return ReadTextBox(false), true;
    case Word::kShapeResult:
      return objectCount_ == CurrentGroup().objectsBeforeShape;
    case Word::kEquation:
      return ReadEquation(), true;
    case Word::kEquationPicture:
      EnterShapeContent();
      return ReadRestOfGroup(), true;
    case Word::kObject:
      if (!IsContentVisible()) return false;
      return ReadObject(), true;
    case Word::kObjectData:
      return ReadObjectData();
    case Word::kObjectResult:
      return ReadObjectResult(), true;
    default:
      return false;
  }
}

void Parser::ReadPreferredPicture() {
  const size_t before = objectCount_;
  EnterGroup().isPreferredPicture = true;
  ReadRestOfGroup();
  std::optional<Picture> waiting = std::exchange(macPicture_, std::nullopt);
  if (waiting && objectCount_ == before && !tokens_.AreBytesNext("}{\\nonshppict")) PlacePicture(*waiting);
  skipsFallback_ = objectCount_ != before;
}

void Parser::ReadPlacedPicture() {
  if (!options_.readsPictures) {
    ++objectCount_;
    tokens_.SkipRestOfGroup();
  } else if (std::optional<Picture> picture = ReadPicture(tokens_, formatter_)) {
    const bool mayWait = picture->format == Word::kMacPicture && CurrentGroup().isPreferredPicture;
    if (mayWait)
      macPicture_ = std::move(picture);
    else
      PlacePicture(*picture);
  }
}

void Parser::PlacePicture(Picture& picture) {
  ++objectCount_;
  const Group& group = CurrentGroup();
  if (group.shapeWidth > 0 && group.shapeHeight > 0) {
    picture.frame.width = static_cast<int32_t>(std::min<int64_t>(group.shapeWidth, INT32_MAX));
    picture.frame.height = static_cast<int32_t>(std::min<int64_t>(group.shapeHeight, INT32_MAX));
  }
  if (std::optional<Item> item = objects_.DefinePicture(picture)) Add(std::move(*item));
}

Parser::Group& Parser::EnterShape() {
  Group& inner = EnterGroup();
  if (!inner.isInShape) inner.shapeIsMuted = inner.isMuted;
  inner.isInShape = inner.isMuted = true;
  inner.shapeWidth = inner.shapeHeight = 0;
  return inner;
}

// Imports only the picture of an equation, because the other parts can be used only by an equation editor.
void Parser::ReadEquation() {
  const size_t before = objectCount_;
  const bool isShown = IsContentVisible();
  EnterShape();
  ReadRestOfGroup();
  if (isShown && objectCount_ == before) Log(msg::kEquationLeftOut);
}

Parser::Group& Parser::EnterShapeContent() {
  Group& inner = EnterGroup();
  if (std::exchange(inner.isInShape, false)) inner.isMuted = inner.shapeIsMuted;
  return inner;
}

// Reads a text box. Its text becomes separate paragraphs at the position where the box is anchored.
void Parser::ReadTextBox(bool isWordArt) {
  ++objectCount_;
  Group& inner = EnterShapeContent();
  inner.shapeWidth = inner.shapeHeight = 0;
  ParagraphBuilder* const story = IsContentVisible() ? inner.story : nullptr;
  inner.isInCell |= inner.paragraph.isInTable;
  inner.pageBreakBeforeBox = CurrentParagraph().pageBreak;
  inner.paragraph = plainParagraph_;
  inner.isLettering = isWordArt;
  if (story) story->EndUnmarkedParagraph();
  ReadRestOfGroup();
  if (story) story->EndUnmarkedParagraph();
}

void Parser::ReadObject() {
  const auto object = std::make_unique<Object>();
  objects_.QueryReceiver(*object);
  if (!options_.keepsObjects) object->result = TFERR_NOT_HANDLED;
  Group& inner = EnterGroup();
  inner.object = object.get();
  ReadRestOfGroup();
  if (!object->isDone) PlaceObject(*object);
}

void Parser::ApplyToObject(const Token& word) {
  if (word.word == Word::kShapeLeft) CurrentGroup().shapeWidth -= word.number;
  if (word.word == Word::kShapeRight) CurrentGroup().shapeWidth += word.number;
  if (word.word == Word::kShapeTop) CurrentGroup().shapeHeight -= word.number;
  if (word.word == Word::kShapeBottom) CurrentGroup().shapeHeight += word.number;
  Object* const object = CurrentGroup().object;
  if (!object) return;
  if (word.word == Word::kEmbedded) object->isEmbedded = true;
  if (word.word == Word::kObjectWidth) object->width = std::max(word.number, 0);
  if (word.word == Word::kObjectHeight) object->height = std::max(word.number, 0);
}

bool Parser::ReadObjectData() {
  Object* const object = CurrentGroup().object;
  if (!object || object->result != 0) return false;
  object->SetObjectData(ReadBinaryData(tokens_));
  return true;
}

// Reads the replacement content of an embedded object. This content is imported if the object itself can't be
// inserted. If the object can be inserted, but has no picture, both are imported.
void Parser::ReadObjectResult() {
  Group& inner = EnterGroup();
  if (Object* const object = std::exchange(inner.object, nullptr); object && !object->isDone) {
    if (object->NeedsPicture()) FindPictureInResult(*object);
    if (PlaceObject(*object) && (object->hasPicture || object->result == TFERR_TAKEN_WITHOUT_DATA))
      tokens_.SkipRestOfGroup();
  }
  ReadRestOfGroup();
}

void Parser::FindPictureInResult(Object& object) {
  const Tokenizer::State start = tokens_.GetState();
  while (object.NeedsPicture()) {
    const Token* const token = tokens_.NextTokenInGroup(start.depth);
    if (!token || token->IsWord(Word::kObject)) break;
    if (!token->IsWord(Word::kPicture)) continue;
    const std::optional<Picture> picture = ReadPicture(tokens_, formatter_);
    if (picture && picture->format == Word::kWmf) object.SetPicture(*picture);
  }
  tokens_.GoBack(start);
}

bool Parser::PlaceObject(Object& object) {
  object.isDone = true;
  std::optional<Item> item = objects_.DefineEmbeddedObject(object);
  if (!item) return false;
  ++objectCount_;
  Add(std::move(*item));
  return true;
}

}  // namespace rtf::reading
