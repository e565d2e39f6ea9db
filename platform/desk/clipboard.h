// The clipboard. Formats are numbers within the process and MIME types outside it; data are bytes.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desk/picture.h"
#include "platform/desk/types.h"

namespace desk {

constexpr uint32_t CF_TEXT = 1;          // UTF-8 with "\n", and no zero at its end
constexpr uint32_t CF_BITMAP = 2;        // any image on offer; as bytes, a PNG file
constexpr uint32_t CF_METAFILEPICT = 3;  // "image/x-wmf", with a placeable header
constexpr uint32_t CF_DIB = 8;           // the same as CF_BITMAP

// The same name always gives the same number. A name with a slash is a MIME type; "Brixa Document Format"
// becomes "application/x-brixa-document-format".
DESK_EXPORT uint32_t Clip_RegisterFormat(std::string_view name);
DESK_EXPORT std::string Clip_MimeType(uint32_t format);

// One copy. Its formats are rendered when somebody first asks, or else when the main loop ends: what renders
// them must own its data, for the window may be gone. An offer that is made while another is open adds to
// that one, and its `Commit` does nothing: so an object's handler adds its formats to the document's.
class DESK_EXPORT ClipOffer {
 public:
  ClipOffer();
  ~ClipOffer();
  ClipOffer(const ClipOffer&) = delete;
  ClipOffer& operator=(const ClipOffer&) = delete;

  void Add(uint32_t format, std::function<std::string()> render);
  void Add(uint32_t format, std::string bytes);
  void AddPicture(std::function<Picture()> render);
  // Replaces the clipboard. Without this it stays as it was.
  void Commit();
};

// In the order of the offer, as far as they are known or registered.
DESK_EXPORT std::vector<uint32_t> Clip_Formats();
DESK_EXPORT bool Clip_HasFormat(uint32_t format);
DESK_EXPORT std::optional<std::string> Clip_GetData(uint32_t format);
DESK_EXPORT Picture Clip_GetPicture();
DESK_EXPORT void Clip_Clear();
// Renders now what is still owed, as before unloading the code that would.
DESK_EXPORT void Clip_RenderAll();

}  // namespace desk
