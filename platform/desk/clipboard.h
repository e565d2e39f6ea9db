// The clipboard. The program identifies formats by number, while other programs use MIME types. All data is
// passed as bytes.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/picture.h"
#include "platform/desk/types.h"

namespace desk {

// UTF-8 with "\n" at the end of each line, and without a zero byte at the end of the text.
constexpr uint32_t CF_TEXT = 1;
constexpr uint32_t CF_BITMAP = 2;        // any kind of image; converted to the bytes of a PNG file
constexpr uint32_t CF_METAFILEPICT = 3;  // "image/x-wmf", with a placeable header
constexpr uint32_t CF_DIB = 8;           // the same as CF_BITMAP

// Returns the number of a clipboard format. Calls with the same name always return the same number. A name
// that contains a slash is a MIME type. Other names are converted, for example "Brixa Document Format" to
// "application/x-brixa-document-format".
DESK_EXPORT uint32_t Clip_RegisterFormat(std::string_view name);
DESK_EXPORT std::string Clip_MimeType(uint32_t format);

// The data that a single copy command puts on the clipboard, usually in several formats. Each format is only
// rendered (converted to bytes) when a program requests it for the first time, or at the latest when the main
// loop ends. By then, the window may no longer exist, so a function that renders a format must have its own
// copy of the data.
//
// If a `ClipOffer` is created while another one exists, it adds its formats to the existing one, and its own
// `Commit` does nothing. An object in a document can therefore add its own formats when the document is
// copied.
class DESK_EXPORT ClipOffer {
 public:
  ClipOffer();
  ~ClipOffer();
  ClipOffer(const ClipOffer&) = delete;
  ClipOffer& operator=(const ClipOffer&) = delete;

  void Add(uint32_t format, std::function<std::string()> render);
  void Add(uint32_t format, std::string bytes);
  void AddPicture(std::function<Picture()> render);
  // Replaces the content of the clipboard. If this function isn't called, the clipboard remains unchanged.
  void Commit();
};

// Returns the formats on the clipboard, in the order in which they are offered. Formats that are neither
// listed above nor registered are left out.
DESK_EXPORT std::vector<uint32_t> Clip_Formats();
DESK_EXPORT bool Clip_HasFormat(uint32_t format);
DESK_EXPORT std::optional<std::string> Clip_GetData(uint32_t format);
DESK_EXPORT Picture Clip_GetPicture();
DESK_EXPORT void Clip_Clear();
// Renders all formats that haven't been requested yet. Must be called before the code that renders them is
// unloaded.
DESK_EXPORT void Clip_RenderOfferedFormats();

}  // namespace desk
