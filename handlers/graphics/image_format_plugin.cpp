// The exported functions of ZrGflt4, the graphics filter for all image types that the suite can display.
#include "handlers/graphics/image_file_reading_and_writing.h"
#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"
#include "uikit/base/key.h"

using namespace handlers;

namespace {

// One row of the table below. Where both directions share the same extensions, three values are
// enough. A fourth value is needed where they differ: WMF files are written only as "WMF" but may
// also be read as "EMF".
struct Format {
  const char *type, *name;
  const char* extensions;  // null if the type can be read but not written
  // The default copies `extensions`, so this member must be declared after it.
  const char* importExtensions = extensions;
};

constexpr Format kFormats[] = {
    {"BMP", "Windows Bitmap", "BMP DIB"},
    {"GIF", "Graphics Interchange Format", "GIF"},
    {"JPG", "JPEG", "JPG JPEG JPE"},
    {"PCX", "PC Paintbrush", nullptr, "PCX"},
    {"PNG", "Portable Network Graphics", "PNG"},
    {"TGA", "Truevision Targa", nullptr, "TGA"},
    {"TIF", "Tagged Image File Format", "TIF TIFF"},
    {"WMF", "Windows Metafile", "WMF", "WMF EMF"},
    {"WPG", "WordPerfect Graphics", "WPG"},
    {"XBM", "X Bitmap", nullptr, "XBM"},
    {"XPM", "X Pixmap", nullptr, "XPM"},
};

// Runs `work`, which returns a bool, and turns its result into the status codes of the exported
// functions: 0 for success, nonzero for failure. All exceptions end here, so none reaches the
// caller of an exported function.
template <class Work>
int16_t Succeeds(Work work) {
  try {
    return work() ? 0 : 1;
  } catch (graphics::TooManyPixels) {
    return kTooManyPixels;
  } catch (...) {
    return 1;
  }
}

uikit::Key FiltersKey(const uikit::KeyBatch& batch) {
  return uikit::Key(uikit::KeyRoot::kMachine, kGraphicsFiltersKey).InBatch(batch);
}

}  // namespace

// Splits `configuration` at its first space into a direction and a type. The type may be in upper
// or lower case, but the direction must match exactly. A null configuration counts as empty text.
int16_t Gflt_GetFilterInfo(uint32_t version, const char* configuration, FilterPreferences* preferences) {
  const std::string_view text = configuration ? configuration : "";
  const std::string_view direction = text.substr(0, text.find(' '));
  for (const Format& format : kFormats) {
    // Without a space, `find` returns `npos`, and adding 1 wraps to 0, so the whole text is
    // compared.
    if (version != kFilterVersion || !platform::EqualNoCase(text.substr(text.find(' ') + 1), format.type))
      continue;
    // Stores the table's spelling, because the graphics functions compare types case-sensitively.
    preferences->type = format.type;
    if (direction == kImport) return kImportFilter;
    return direction == kExport && format.extensions ? kExportFilter : kNoFilter;
  }
  return kNoFilter;
}

int16_t Gflt_Measure(const FileRecord* file, PICTINFO* info, const FilterPreferences* preferences) {
  return Succeeds([&] { return graphics::MeasureGraphic(preferences->type, file->input, info); });
}

int16_t Gflt_Import(const FileRecord* file, PICTINFO* info, const FilterPreferences* preferences) {
  return Succeeds([&] { return graphics::Read(preferences->type, file->input, file->minSize, info); });
}

int16_t Gflt_Export(FileRecord* file, const PICTINFO* info, const FilterPreferences* preferences) {
  return Succeeds([&] {
    std::optional<std::string> bytes = graphics::Write(preferences->type, *info);
    // The output is replaced only on success, so a failed export leaves it as it was.
    if (bytes) file->output = std::move(*bytes);
    return bytes.has_value();
  });
}

extern "C" OBJ_API int32_t DllRegisterServer() {
  return Succeeds([] {
    uikit::KeyBatch batch;
    for (const std::string_view direction : {kImport, kExport}) {
      for (const Format& format : kFormats) {
        const char* extensions = direction == kImport ? format.importExtensions : format.extensions;
        // PCX, for example, gets a key for import but none for export.
        if (!extensions) continue;
        const uikit::Key key = FiltersKey(batch).GetSubkey(direction).GetSubkey(format.type);
        key.Write("Path", platform::GetFileName(platform::GetModulePathAt()));
        key.Write("Name", format.name);
        key.Write("Extensions", extensions);
      }
    }
    return batch.Commit();
  });
}

extern "C" OBJ_API int32_t DllUnregisterServer() {
  return Succeeds([] {
    uikit::KeyBatch batch;
    // Goes through every type in both directions, including the export keys that registration
    // skips.
    for (const char* direction : {kImport, kExport})
      for (const Format& format : kFormats) FiltersKey(batch).GetSubkey(direction).Delete(format.type);
    return batch.Commit();
  });
}
