// Splits infobase locators into their parts, and joins parts into locators.
#include "common/infobase_locator.h"
#include "manager/system.h"
#include "platform/path.h"

namespace manager {
namespace {

tagTAVTEXTPART MakePart(std::string_view text) {
  return {text.data(), static_cast<uint32_t>(text.size())};
}
std::string_view GetText(const tagTAVTEXTPART& part) {
  return part.text ? std::string_view(part.text, part.length) : std::string_view();
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_SplitUILA(const char* locator, tagTAVUILPARTS* parts) {
  return RunApiCallAnytime([&] {
    const common::InfobaseLocator split = common::SplitUIL(locator);
    parts->server = MakePart(split.server);
    parts->second = MakePart(split.second);
    parts->third = MakePart(split.third);
    if (split.path.empty()) return;
    const platform::PathComponents path = platform::FindPathComponents(split.path);
    parts->drive = MakePart(path.drive);
    parts->directory = MakePart(path.directory);
    parts->fileName = MakePart(path.name);
    parts->extension = MakePart(path.extension);
  });
}

int32_t Tav_BuildUILA(const tagTAVUILPARTS* parts, char* buffer, uint32_t size, uint32_t* length) {
  return RunApiCallAnytime([&] {
    std::string locator = common::MergeUIL(
        {.server = GetText(parts->server), .second = GetText(parts->second), .third = GetText(parts->third)});
    locator += platform::CreatePath({GetText(parts->drive), GetText(parts->directory),
                                     GetText(parts->fileName), GetText(parts->extension)});
    const size_t copied = size > 0 ? locator.copy(buffer, size - 1) : 0;
    if (size > 0) buffer[copied] = 0;
    *length = static_cast<uint32_t>(copied);
  });
}
