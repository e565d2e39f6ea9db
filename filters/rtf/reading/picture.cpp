#include "filters/rtf/reading/picture.h"

#include <algorithm>

#include "platform/bitmap.h"
#include "platform/ole/object_picture.h"

namespace rtf::reading {
namespace {

using enum Word;

constexpr int32_t kTwipsPerPixel = 15, kFullScale = 100;

// Collects the bytes of a picture from hexadecimal digits and binary data.
class DataReader {
 public:
  // Adds the bytes that the token contains. Ignores tokens other than hexadecimal digits and binary data.
  void Add(const Token& token);
  std::string Take() { return std::move(bytes_); }

 private:
  std::string bytes_;
  int firstDigit_ = -1;
};

void DataReader::Add(const Token& token) {
  if (token.kind == Token::Kind::kBinary) bytes_ += token.text;
  if (token.kind != Token::Kind::kBytes) return;
  for (const char byte : token.text) {
    const int digit = HexValue(byte);
    if (digit < 0) continue;
    if (firstDigit_ >= 0) bytes_ += static_cast<char>(firstDigit_ << 4 | digit);
    firstDigit_ = firstDigit_ < 0 ? digit : -1;
  }
}

struct Side {
  int32_t given = 0;  // in pixels, or in the units of the metafile's mapping mode
  int32_t goal = 0, scale = kFullScale;
};

struct Header {
  int32_t mappingMode = 0;
  platform::DeviceBitmap device;
  Side width, height;
};

void Apply(const Token& word, Header& header) {
  const std::pair<Word, int32_t*> members[] = {{kWmf, &header.mappingMode},
                                               {kBitsPerPixel, &header.device.depth},
                                               {kBytesPerRow, &header.device.stride},
                                               {kPictureWidth, &header.width.given},
                                               {kPictureHeight, &header.height.given},
                                               {kGoalWidth, &header.width.goal},
                                               {kGoalHeight, &header.height.goal},
                                               {kScaleX, &header.width.scale},
                                               {kScaleY, &header.height.scale}};
  for (const auto& [name, member] : members)
    if (name == word.word) *member = std::abs(word.number);
}

// Returns the original width or height in twips, or 0 if the unit is unknown.
int32_t OwnLength(Word format, int32_t mappingMode, int32_t given) {
  constexpr int32_t kHimetric = 3, kTwips = 6, kIsotropic = 7;
  if (format != kWmf) return 0;
  if (mappingMode == kTwips) return given;
  const bool isHimetric =
      mappingMode == kHimetric || mappingMode == kIsotropic || mappingMode == ole::kAnisotropicMapping;
  return isHimetric ? ole::HimetricToTwips(given) : 0;
}

// Returns the displayed width or height in twips, or 0 for the picture's own size.
int32_t ShownLength(Word format, const Side& side, int32_t own) {
  int64_t length = side.goal ? side.goal : own;
  if (length == 0 && format != kWmf && side.scale != kFullScale)
    length = format == kEmf ? ole::HimetricToTwips(side.given) : int64_t{side.given} * kTwipsPerPixel;
  return static_cast<int32_t>(
      std::min<int64_t>(std::min<int64_t>(length, INT32_MAX) * side.scale / kFullScale, INT32_MAX));
}

// Converts the data to a complete picture file. Returns false if the data can't be used.
bool MakeFile(const Header& header, Picture& picture) {
  if (picture.format == kMacPicture) {
    picture.type = "pct";
  } else if (picture.format == kWmf || picture.format == kEmf) {
    picture.handler = "Metafile";
    picture.type = picture.format == kWmf ? "wmf" : "emf";
  } else if (picture.format == kDib || picture.format == kDeviceBitmap) {
    picture.handler = "Bitmap";
    picture.type = "bmp";
    if (platform::ExtractPackedBitmap(picture.bytes)) return true;
    const bool isPacked = picture.format == kDib || platform::ReadBitmapHeader(picture.bytes);
    platform::DeviceBitmap device = header.device;
    device.width = header.width.given;
    device.height = header.height.given;
    picture.bytes =
        (isPacked ? platform::MakeBitmapFile(picture.bytes) : platform::MakeBitmapFile(device, picture.bytes))
            .value_or("");
  }
  return picture.format != kUnknown && !picture.bytes.empty();
}

}  // namespace

std::string ReadBinaryData(Tokenizer& tokens) {
  DataReader data;
  for (const size_t depth = tokens.GetGroupDepth(); const Token* token = tokens.NextTokenInGroup(depth);)
    if (tokens.GetGroupDepth() == depth) data.Add(*token);
  return data.Take();
}

std::optional<Picture> ReadPicture(Tokenizer& tokens, FormattingParser& formatter) {
  Picture picture;
  Header header;
  DataReader data;
  // The borders and shading of a picture are described with the same control words as those of a paragraph.
  ParagraphState frame;
  for (const size_t depth = tokens.GetGroupDepth(); const Token* token = tokens.NextTokenInGroup(depth);) {
    if (token->kind == Token::Kind::kOpen) {
      // Nested groups are ignored, unless they begin with binary data. This data belongs to the picture.
      while (const Token* inner = tokens.NextTokenInGroup(depth + 1))
        if (inner->kind == Token::Kind::kBinary && inner->opensGroup) data.Add(*inner);
    } else if (token->kind == Token::Kind::kWord) {
      if (token->word >= kPng && token->word <= kMacPicture) picture.format = token->word;
      if (!formatter.Apply(*token, frame)) Apply(*token, header);
    } else {
      data.Add(*token);
    }
  }
  formatter.ResetBorder();
  picture.bytes = data.Take();
  if (!MakeFile(header, picture)) return std::nullopt;

  picture.width = OwnLength(picture.format, header.mappingMode, header.width.given);
  picture.height = OwnLength(picture.format, header.mappingMode, header.height.given);
  const flt::CFltPara format = frame.GetFormat(kDefaultTabWidth);
  picture.frame = {sizeof(tagTAVXPICTURE),
                   ShownLength(picture.format, header.width, picture.width),
                   ShownLength(picture.format, header.height, picture.height),
                   format.leftBorder,
                   format.topBorder,
                   format.rightBorder,
                   format.bottomBorder,
                   format.shade};
  return picture;
}

}  // namespace rtf::reading
