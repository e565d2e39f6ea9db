// Compares painting a large photo for the first time with decoding it with djpeg, and importing small
// pictures with writing their bytes to an infobase.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/desk/drawing.h"
#include "uikit/base/loaded_object_handler.h"

namespace {

// Both small-picture benchmarks handle this many pictures in a single iteration, so their times
// compare directly. A reported 2500 ms means 2.5 ms per picture.
constexpr int kImports = 1000;

// Creates test pictures and an infobase in a temporary folder, and makes it the working folder.
struct Scene {
  Scene() {
    // Replaces the six X characters in place, so from here on the string holds the real folder
    // name that the destructor removes.
    if (!mkdtemp(folder.data())) abort();
    std::filesystem::current_path(folder);
    // The 750x500 pattern is shrunk to 100x75 for the small picture, and repeated 8 times in each
    // direction to fill the 6000x4000 photo.
    if (system("convert -size 750x500 plasma: -resize 100x75 -write small.png +delete "
               "-size 750x500 plasma: -write mpr:a +delete -size 6000x4000 tile:mpr:a -depth 8 ppm:- | "
               "cjpeg -quality 90 > large.jpg") != 0)
      abort();
    Tav_Initialize(0x409);
    Tav_CreateSession(&session);
    tagTAVCREATEOPTIONSA options;
    TAV_INIT(options);
    Tav_CreateInfobaseA(session, "a.tav", &options, &tav);
  }
  ~Scene() {
    // The session ends before the folder is removed, because the infobase lies in that folder.
    Tav_DestroySession(session);
    Tav_Terminate();
    std::filesystem::remove_all(folder);
  }

  void Import(const char* name, const char* path) const {
    if (library->Find<Obj_LoadFromFileA_Func>("Obj_LoadFromFileA")(tav, name, nullptr, nullptr, path, nullptr,
                                                                   nullptr))
      abort();
  }
  // The counter runs on across all benchmarks, so no two of them write an object under the same
  // name.
  std::string NewName() { return std::to_string(++count); }

  std::string folder = std::filesystem::temp_directory_path() / "pictures_XXXXXX";
  std::unique_ptr<uikit::LoadedObjectHandler> library = uikit::LoadedObjectHandler::Load("Picture");
  tagTAVSESSION* session = nullptr;
  tagTAV* tav = nullptr;
  int count = 0;
};

// Benchmark functions receive only their state, so they reach the scene through this pointer. It
// must be set before they run.
Scene* scene;

void Djpeg(benchmark::State& state) {
  // The time includes starting a shell and the djpeg process. The decoding runs in a child
  // process, so compare the elapsed time, not the CPU time.
  for (auto _ : state) benchmark::DoNotOptimize(system("djpeg large.jpg > /dev/null"));
}

void FirstPaint(benchmark::State& state) {
  const std::string name = scene->NewName();
  scene->Import(name.c_str(), "large.jpg");
  tagTAVID id;
  Tav_GetObjectIDA(scene->tav, kHandlerObjectsClass, name.c_str(), &id);
  const uikit::LoadedObjectHandler& library = *scene->library;
  const desk::Canvas canvas({900, 600});
  const ZRECT area{0, 0, 900, 600};
  // The import above isn't timed. Each pass loads a new object and destroys it, so every paint is
  // the first one for its object.
  for (auto _ : state) {
    tagCLIENT client;
    tagOBJECT* object = nullptr;
    library.Find<Obj_Load_Func>("Obj_Load")(&client, scene->tav, &id, nullptr, &object);
    // Keeps the photo's 3:2 shape: 900 gives 13500 by 9000, and 6000 gives 90000 by 60000. The
    // canvas and the painted area stay at 900 by 600.
    library.Find<Obj_SetSize_Func>("Obj_SetSize")(object, state.range() * 15, state.range() * 10);
    if (library.Find<Obj_Paint_Func>("Obj_Paint")(object, canvas.GetSurface(), 0, 0, &area, nullptr)) abort();
    library.Find<Obj_Destroy_Func>("Obj_Destroy")(object);
  }
}

void WriteBytes(benchmark::State& state) {
  for (auto _ : state) {
    for (int i = 0; i < kImports; ++i) {
      // Reads the file again for each picture, so that this baseline includes the reading.
      const std::string bytes = (std::stringstream() << std::ifstream("small.png").rdbuf()).str();
      tagTAVOBJECT* stream = nullptr;
      Tav_CreateObjectA(scene->tav, kHandlerObjectsClass, scene->NewName().c_str(), TAVOBJECT_REPLACE,
                        nullptr, nullptr, &stream);
      Tav_WriteObject(stream, bytes.data(), bytes.size());
      Tav_CloseObject(stream);
    }
  }
}

void ImportPictures(benchmark::State& state) {
  for (auto _ : state)
    for (int i = 0; i < kImports; ++i) scene->Import(scene->NewName().c_str(), "small.png");
}

BENCHMARK(Djpeg)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(FirstPaint)->ArgName("width")->Arg(900)->Arg(6000)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteBytes)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(ImportPictures)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** arguments) {
  benchmark::Initialize(&count, arguments);
  // Created before the benchmarks run and destroyed when main returns, so neither setup nor
  // cleanup is timed.
  Scene theScene;
  scene = &theScene;
  benchmark::RunSpecifiedBenchmarks();
}
