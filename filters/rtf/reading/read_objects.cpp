// The part of Parser that reads pictures, shapes and embedded objects. Each of them comes in several forms,
// of which one is taken.
#include <algorithm>
#include <utility>

#include "filters/rtf/reading/parser.h"
#include "filters/rtf/rtf.enu.h"

namespace rtf::reading {

// False for a group that it leaves unread.
bool Parser::ReadObjectDestination(const Token& word) {
  switch (word.word) {
    case Word::kPicture:
      if (!ShowsContent()) return false;
      return ReadPlacedPicture(), true;
    case Word::kPreferredPicture:
      return ReadPreferredPicture(), true;
    case Word::kStandInPicture:
      return !std::exchange(skipsStandIn_, false);
    case Word::kShape:
      Top().findsBeforeShape = finds_;
      return true;
    case Word::kShapeInstructions:
      // LibreOffice also puts a picture or box there that only stands beside deleted text.
      EnterShape().characters.isDeleted = false;
      return ReadRest(), true;
    case Word::kShapeProperty:
      return Top().isInShape;
    case Word::kPropertyName:
      shapeProperty_ = ToName(Collect());
      return true;
    case Word::kPropertyValue: {
      const std::string property = std::exchange(shapeProperty_, {});
      if (property == "gtextUNICODE" && !isInHeader_) return ReadTextBox(true), true;
      if (property != "pib") return false;
      EnterShapeContent();
      return ReadRest(), true;
    }
    case Word::kTextBox:
      return ReadTextBox(false), true;
    case Word::kShapeResult:
      return finds_ == Top().findsBeforeShape;
    case Word::kEquation:
      return ReadEquation(), true;
    case Word::kEquationPicture:
      EnterShapeContent();
      return ReadRest(), true;
    case Word::kObject:
      if (!ShowsContent()) return false;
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
  const size_t before = finds_;
  Enter().isPreferredPicture = true;
  ReadRest();
  std::optional<Picture> waiting = std::exchange(macPicture_, std::nullopt);
  if (waiting && finds_ == before && !tokens_.IsBefore("}{\\nonshppict")) PlacePicture(*waiting);
  skipsStandIn_ = finds_ != before;
}

void Parser::ReadPlacedPicture() {
  if (!options_.readsPictures) {
    ++finds_;
    tokens_.SkipRest();
  } else if (std::optional<Picture> picture = ReadPicture(tokens_, formatter_)) {
    const bool mayWait = picture->format == Word::kMacPicture && Top().isPreferredPicture;
    mayWait ? void(macPicture_ = std::move(picture)) : PlacePicture(*picture);
  }
}

void Parser::PlacePicture(Picture& picture) {
  ++finds_;
  const Group& group = Top();
  if (group.shapeWidth > 0 && group.shapeHeight > 0) {
    picture.frame.width = static_cast<int32_t>(std::min<int64_t>(group.shapeWidth, INT32_MAX));
    picture.frame.height = static_cast<int32_t>(std::min<int64_t>(group.shapeHeight, INT32_MAX));
  }
  if (std::optional<Item> item = objects_.Define(picture)) Add(std::move(*item));
}

Parser::Group& Parser::EnterShape() {
  Group& inner = Enter();
  if (!inner.isInShape) inner.shapeIsMuted = inner.isMuted;
  inner.isInShape = inner.isMuted = true;
  inner.shapeWidth = inner.shapeHeight = 0;
  return inner;
}

// Its parts make sense to an editor of equations alone, so only its picture is shown.
void Parser::ReadEquation() {
  const size_t before = finds_;
  const bool isShown = ShowsContent();
  EnterShape();
  ReadRest();
  if (isShown && finds_ == before) Log(msg::kEquationLeftOut);
}

Parser::Group& Parser::EnterShapeContent() {
  Group& inner = Enter();
  if (std::exchange(inner.isInShape, false)) inner.isMuted = inner.shapeIsMuted;
  return inner;
}

// Its paragraphs stand where it is anchored, apart from the text around them.
void Parser::ReadTextBox(bool isLettering) {
  ++finds_;
  Group& inner = EnterShapeContent();
  inner.shapeWidth = inner.shapeHeight = 0;
  Story* const story = ShowsContent() ? inner.story : nullptr;
  inner.isInCell |= inner.paragraph.isInTable;
  inner.paragraph = plainParagraph_;
  inner.isLettering = isLettering;
  if (story) story->BreakOff();
  ReadRest();
  if (story) story->BreakOff();
}

void Parser::ReadObject() {
  const auto object = std::make_unique<Object>();
  objects_.Ask(*object);
  if (!options_.keepsObjects) object->answer = TFERR_NOT_HANDLED;
  Group& inner = Enter();
  inner.object = object.get();
  ReadRest();
  if (!object->isDone) PlaceObject(*object);
}

void Parser::ApplyToObject(const Token& word) {
  if (word.word == Word::kShapeLeft) Top().shapeWidth -= word.number;
  if (word.word == Word::kShapeRight) Top().shapeWidth += word.number;
  if (word.word == Word::kShapeTop) Top().shapeHeight -= word.number;
  if (word.word == Word::kShapeBottom) Top().shapeHeight += word.number;
  Object* const object = Top().object;
  if (!object) return;
  if (word.word == Word::kEmbedded) object->isEmbedded = true;
  if (word.word == Word::kObjectWidth) object->width = std::max(word.number, 0);
  if (word.word == Word::kObjectHeight) object->height = std::max(word.number, 0);
}

bool Parser::ReadObjectData() {
  Object* const object = Top().object;
  if (!object || object->answer != 0) return false;
  object->SetData(ReadData(tokens_));
  return true;
}

// It is read in place of an object that is not placed, and behind one that could show nothing.
void Parser::ReadObjectResult() {
  Group& inner = Enter();
  if (Object* const object = std::exchange(inner.object, nullptr); object && !object->isDone) {
    if (object->WantsPicture()) FindPictureInResult(*object);
    if (PlaceObject(*object) && (object->hasPicture || object->answer == TFERR_TAKEN_WITHOUT_DATA))
      tokens_.SkipRest();
  }
  ReadRest();
}

void Parser::FindPictureInResult(Object& object) {
  const Tokenizer::Place start = tokens_.Here();
  while (object.WantsPicture()) {
    const Token* const token = tokens_.NextInside(start.depth);
    if (!token || token->Is(Word::kObject)) break;
    if (!token->Is(Word::kPicture)) continue;
    const std::optional<Picture> picture = ReadPicture(tokens_, formatter_);
    if (picture && picture->format == Word::kWmf) object.OfferPicture(*picture);
  }
  tokens_.GoBack(start);
}

bool Parser::PlaceObject(Object& object) {
  object.isDone = true;
  std::optional<Item> item = objects_.Define(object);
  if (!item) return false;
  ++finds_;
  Add(std::move(*item));
  return true;
}

}  // namespace rtf::reading
