#include "filters/kit/entry_point_macros.h"

#include "platform/dynamic_library_loading.h"

namespace flt {
namespace {

template <typename Filter, typename Work>
int32_t Call(void* instance, Work work) {
  auto& filter = *static_cast<Filter*>(instance);
  return CatchExceptions(filter.Tool(), [&] { return work(filter); });
}

template <typename Filter>
void End(void* instance) {
  delete static_cast<Filter*>(instance);
}

template <typename Filter>
int32_t WriteCode(void* instance, TFCODE code, const void* data, uintptr_t number) {
  return Call<Filter>(instance, [&](Filter& filter) { return filter.WriteCode({code, data, number}); });
}

template <uint32_t kMode>
int32_t Parse(void* instance, void* file, TFCODEPROC next, void* context) {
  if (!file) return TFERR_PARAMETER;
  return Call<CFromFilter>(instance, [&](CFromFilter& reader) {
    reader.SetWriteCode({next, context});
    return kMode == FLTMODE_STREAM ? reader.ParseStream(*static_cast<uikit::IZRStream*>(file))
                                   : reader.Parse(static_cast<const char*>(file));
  });
}

int32_t Request(void* instance, FLTREQUEST request, void* data, uintptr_t number) {
  return Call<CFromFilter>(instance, [&](CFromFilter& reader) -> int32_t {
    if (request != FLTREQUEST_POSITION) return reader.Request(request, data, number);
    return data ? reader.GetPositionInfo(static_cast<tagFLTPOSINFO*>(data)) : TFERR_NEEDS_DATA;
  });
}

template <uint32_t kMode>
int32_t Open(void* instance, void* file) {
  if (!file) return TFERR_PARAMETER;
  return Call<CToFilter>(instance, [&](CToFilter& writer) {
    return kMode == FLTMODE_STREAM ? writer.OpenStream(*static_cast<uikit::IZRStream*>(file))
                                   : writer.Open(static_cast<const char*>(file));
  });
}

int32_t Close(void* instance) {
  return Call<CToFilter>(instance, [](CToFilter& writer) { return writer.Close(); });
}

}  // namespace

tagFLTFROMINFO MakeFilterInfo(std::unique_ptr<CFromFilter> reader, uint32_t mode) {
  return {.instance = reader.release(),
          .end = End<CFromFilter>,
          .parse = mode == FLTMODE_STREAM ? Parse<FLTMODE_STREAM> : Parse<FLTMODE_NAME>,
          .mode = mode,
          .request = Request};
}

tagFLTTOINFO MakeFilterInfo(std::unique_ptr<CToFilter> writer, uint32_t mode) {
  return {.instance = writer.release(),
          .end = End<CToFilter>,
          .open = mode == FLTMODE_STREAM ? Open<FLTMODE_STREAM> : Open<FLTMODE_NAME>,
          .mode = mode,
          .write = WriteCode<CToFilter>,
          .close = Close};
}

tagFLTCHAININFO MakeFilterInfo(std::unique_ptr<ChainFilter> filter) {
  return {.instance = filter.release(), .end = End<ChainFilter>, .write = WriteCode<ChainFilter>};
}

int32_t GetPages(std::vector<OptionPage> (*describe)(const tagFLTOPTDATA&), const tagFLTOPTDATA* data,
                 OptionPage* pages, uint32_t maxPages, uint32_t* flags, int32_t* count) {
  if (!data || !count) return TFERR_PARAMETER;
  return CatchExceptions(data->tool, [&] {
    std::vector<OptionPage> described = describe(*data);
    if (flags) *flags = 0;
    *count = static_cast<int32_t>(described.size());
    for (size_t i = 0; pages && i < std::min<size_t>(maxPages, described.size()); ++i)
      pages[i] = std::move(described[i]);
    return 0;
  });
}

int32_t RegisterOwnLibrary() {
  return CatchExceptions(nullptr, [] {
           void* framework = platform::LoadModule("TAVFLT4.DLL");
           if (!framework) return 1;
           auto* enter = reinterpret_cast<int32_t (*)(const char*)>(
               platform::FindModuleProcedure(framework, "TavFlt_RegisterLibraryA"));
           const int32_t result = enter ? enter(platform::GetModulePathAt().c_str()) : 1;
           platform::FreeModule(framework);
           return result;
         }) != 0;
}

}  // namespace flt
