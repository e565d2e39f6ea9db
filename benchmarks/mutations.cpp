// Usage: mutations SECONDS [FILE...]
//
// Passes damaged files to all code that reads files, preferably in the build with sanitizers. If SECONDS is
// 0, it reads each FILE once without damaging it, in the same process, for use with a debugger.
//
// The original files are those on the command line, in the folders of `CollectSeeds`, and some that this
// program creates. The extension determines which code reads a file (`kReaders`). This code may reject a
// damaged file, but must neither crash nor take too much time or memory. If a file can be imported, the new
// infobase must be undamaged. Errors are printed immediately, and the files that caused them are kept
// together with the error output. `torture` also edits damaged infobases.
#include <sched.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <utility>

#include "common/exception.h"
#include "controls/ole_objects/object_picture.h"
#include "controls/templates/query_template_expansion.h"
#include "controls/templates/query_template_file.h"
#include "filters/filter_framework_interface.h"
#include "filters/flat_file/random_document_generator.h"
#include "filters/flat_file/writing/export_filter.h"
#include "filters/kit/file_and_path_utilities.h"
#include "infobase_builder/base/infobase_and_filter_session.h"
#include "infobase_builder/projects/project_file.h"
#include "infobase_builder/projects/version31_project_parser.h"
#include "page_forging.h"
#include "platform/bitmap.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"
#include "platform/desk/messages.h"
#include "platform/dynamic_library_loading.h"
#include "platform/little_endian_reader.h"
#include "platform/ole/ole1_object_conversion.h"
#include "time_limit.h"
#include "uikit/base/loaded_object_handler.h"
#include "uikit/base/locale_resources.h"

namespace {

namespace fs = std::filesystem;

constexpr int kInputsOfAProcess = 30;
#ifdef __SANITIZE_ADDRESS__
constexpr bool kIsSanitized = true;
#else
constexpr bool kIsSanitized = false;
#endif
// Limits for reading a file of up to `kMaxFile` bytes. For pictures, the time limit applies to each
// action.
constexpr int kMaxSeconds = kIsSanitized ? 60 : 10;
constexpr uint64_t kMaxMemory = uint64_t{kIsSanitized ? 1500 : 500} << 20;
constexpr size_t kMaxFile = (kIsSanitized ? 2 : 1) << 20, kKeptOfAKind = 3;

[[noreturn]] void Fail(const std::string& message) {
  fprintf(stderr, "FAILED: %s\n", message.c_str());
  _exit(1);
}
void Need(int32_t result, const std::string& what) {
  if (result) Fail(what + ": " + std::to_string(result) + ' ' + Tav_GetErrorA() + ' ' + TavFlt_GetErrorA());
}

std::string Load(const fs::path& path) {
  return flt::ReadFileStart(path).value_or("");
}
void Store(const fs::path& path, std::string_view bytes) {
  std::ofstream(path, std::ios::binary) << bytes;
}

// ---- Code that reads files ----

tagTAVSESSION* manager;
tagTOOLSESSION* tools;

int32_t RunStep(const char* step, tagFLTFILENODE from, tagFLTFILENODE to) {
  const tagFLTFILELIST input{.first = &from}, output{.first = &to};
  _FLTBUILDINFO build;
  return TavFlt_DoStepA(tools, step, "{Options:IndexHeadings=1;FastPhrase=1}", 0, &build, &input, &output);
}

tagTAV* OpenInfobase(const char* path) {
  tagTAV* infobase = nullptr;
  Need(Tav_OpenInfobaseA(manager, path, nullptr, &infobase), "The new infobase does not open");
  return infobase;
}

void Import(const std::string& path, const char* filter) {
  const char* options = filter == std::string("HTMLLocal")
                            ? "{Options:RequestInterval=0;FollowLinks=1;LevelsDeep=1;MaxDocs=3}"
                            : nullptr;
  if (RunStep("Create", {.file = path.c_str(), .tool = filter, .options = options}, {.file = "made.tav"}))
    return;
  tagTAV* infobase = OpenInfobase("made.tav");
  Need(Tav_Confirm(infobase, 0, nullptr, nullptr), "The new infobase is damaged");
  Tav_CloseInfobase(infobase);
  constexpr const char* kWriters[] = {"BrixaFlatFile", "RTF", "WP5x", "Wp7", "Text"};
  const char* writer = kWriters[fs::file_size(path) % std::size(kWriters)];
  RunStep("Extract", {.file = "made.tav", .tool = "Infobase"}, {.file = "out", .tool = writer});
}

void Export(const std::string& path, const char* writer) {
  RunStep("Extract", {.file = path.c_str(), .tool = "Infobase"}, {.file = "out", .tool = writer});
}

// Copies the file under the name `as`, and then tries to open an infobase. Depending on this name, the engine
// reads the file as a shortcut to the infobase, or as a list that helps to find it.
void Seek(const std::string& path, const char* as) {
  fs::copy_file(path, as, fs::copy_options::overwrite_existing);
  tagTAV* found = nullptr;
  const std::string sought = fs::absolute(as == std::string("a.tvl") ? as : "missing");
  if (Tav_OpenInfobaseA(manager, sought.c_str(), nullptr, &found) == TAV_OK) Tav_CloseInfobase(found);
}

// The infobase in which pictures and other objects are stored. It is never saved.
tagTAV* shelf = nullptr;
tagTAV* Shelf() {
  return shelf ? shelf : shelf = OpenInfobase("../empty.tav");
}

tagTAVID StoreObject(const std::string& name, const std::string& bytes) {
  tagTAVID id{};
  tagTAVOBJECT* stream = nullptr;
  Need(Tav_CreateObjectA(Shelf(), kHandlerObjectsClass, name.c_str(), TAVOBJECT_WRITE, nullptr, &id, &stream),
       name);
  Need(Tav_WriteObject(stream, bytes.data(), static_cast<uint32_t>(bytes.size())), name);
  Need(Tav_CloseObject(stream), name);
  return id;
}

void Show(const uikit::LoadedObjectHandler& handler, tagTAV* infobase, const tagTAVID& id) {
  LimitTime(kMaxSeconds);
  tagCLIENT client;
  tagOBJECT* object = nullptr;
  if (handler.Find<Obj_Load_Func>("Obj_Load")(&client, infobase, &id, nullptr, &object)) return;
  const desk::Canvas canvas({300, 200});
  const ZRECT area{0, 0, 300, 200};
  handler.Find<Obj_SetSize_Func>("Obj_SetSize")(object, 4500, 3000);
  handler.Find<Obj_Paint_Func>("Obj_Paint")(object, canvas.GetSurface(), 0, 0, &area, nullptr);
  if (const auto handle = handler.Find<Obj_EventHandler_Func>("Obj_EventHandler"))
    handle(object, nullptr, 0, 0, desk::WM_LBUTTONDOWN, 0, desk::MakePointParam({150, 100}));
  handler.Find<Obj_Destroy_Func>("Obj_Destroy")(object);
}

// Displays the bytes of the file as a picture that is stored in an infobase. Then also uses the same bytes as
// the picture's links. Finally, imports the picture from the file.
void UsePicture(const std::string& path, const char* handlerClass) {
  constexpr uint32_t kOfObject = 1;
  const auto handler = uikit::LoadedObjectHandler::Load(handlerClass);
  if (!handler) Fail(handlerClass);
  tagTAV* const infobase = Shelf();
  const std::string bytes = Load(path), name = std::string(handlerClass) + " file";
  const tagTAVID stored = StoreObject(handlerClass, bytes);
  Show(*handler, infobase, stored);
  for (const char* version : {"\1\0\0", "\2\0\0"}) {
    Tav_WritePropertyA(infobase, &stored, kOfObject, "VER", version, 4);
    Tav_WritePropertyA(infobase, &stored, kOfObject, "Hg2LinkData", bytes.data(),
                       static_cast<uint32_t>(std::min<size_t>(bytes.size(), 60000)));
    Show(*handler, infobase, stored);
  }
  tagTAVID id;
  if (handler->Find<Obj_LoadFromFileA_Func>("Obj_LoadFromFileA")(infobase, name.c_str(), nullptr, nullptr,
                                                                 path.c_str(), nullptr, nullptr))
    return;
  Need(Tav_GetObjectIDA(infobase, kHandlerObjectsClass, name.c_str(), &id), "The picture is not there");
  Show(*handler, infobase, id);
  for (const char* type : {static_cast<const char*>(nullptr), "PNG", "WMF"}) {
    LimitTime(kMaxSeconds);
    handler->Find<Obj_StoreToFileA_Func>("Obj_StoreToFileA")(infobase, &id, type, "out", nullptr, nullptr);
  }
}

void UseEmbedded(const std::string& path, const char*) {
  const std::string bytes = Load(path);
  if (const auto old = ole::ReadOle1Object(bytes)) ole::Ole1ToStorage(*old);
  if (const auto tree = ole::ReadCompoundFile(bytes)) {
    const auto again = ole::WriteCompoundFile(*tree);
    if (again && ole::ReadCompoundFile(*again) != tree) Fail("The compound file has changed");
    ole::StorageToOle1(*tree);
  }
  const tagTAVID id = StoreObject("embedded", bytes);
  try {
    const desk::Canvas canvas({300, 200});
    controls::ObjectPicture(controls::ReadStoredObject(Shelf(), id))
        .Paint(canvas.GetSurface(), {0, 0, 300, 200});
  } catch (const common::CException&) {
  }
}

void UseTemplate(const std::string& path, const char*) {
  const std::string bytes = Load(path);
  for (const templates::EndCheck ending : {templates::EndCheck::kExact, templates::EndCheck::kLenient}) {
    templates::QueryTemplateFile file, again;
    if (templates::ReadTemplate(bytes, &file, ending) != templates::ReadResult::kRead) continue;
    templates::ExpandTemplate(file.query, [](int id) { return templates::ControlValue{"red", id % 2 == 0}; });
    const auto written = templates::WriteTemplate(file);
    if (!written || templates::ReadTemplate(*written, &again) != templates::ReadResult::kRead ||
        again != file)
      Fail("The template has changed");
  }
}

struct Nobody : infobase_builder::User {
  bool ShowMessage(infobase_builder::MessageKind, const std::string&) override { return true; }
  infobase_builder::TypeChoice ChooseFileType(const std::string&, const std::vector<infobase_builder::Tool>&,
                                              bool) override {
    return {};
  }
};

void UseProject(const std::string& path, const char*) {
  infobase_builder::tagATPROJECT project, again;
  if (infobase_builder::ATProject_Read(project, path) ||
      infobase_builder::ATProject_Write(project, "again.atp"))
    return;
  Need(infobase_builder::ATProject_Read(again, "again.atp"), "The project can't be read again");
  if (again.sources.size() != project.sources.size()) Fail("The project has changed");
}

void UseOldProject(const std::string& path, const char*) {
  infobase_builder::CreateProject project;
  infobase_builder::CreateProject_Read(project, path);
}

constexpr char kPictures[] = " .bmp .dib .gif .jpg .png .tif .tiff .wmf .emf .pcx .hgx .hg1 .links ";

constexpr struct Reader {
  std::string_view extensions;
  void (*read)(const std::string& path, const char* argument);
  const char* argument = nullptr;
} kReaders[] = {{" .tmf .def ", Import, "BrixaFlatFile"},
                {" .txt ", Import, "Text"},
                {" .txt .csv ", Import, "TableText"},
                {" .html .htm ", Import, "HTMLLocal"},
                {" .rtf ", Import, "RTF"},
                {" .doc ", Import, "Word97"},
                {" .doc ", Import, "Word27"},
                {" .wp5 .wp .wpd ", Import, "WP5x"},
                {" .wp6 .wp .wpd ", Import, "Wp6x"},
                {kPictures, UsePicture, "Picture"},
                {kPictures, UsePicture, "Bitmap"},
                {kPictures, UsePicture, "Metafile"},
                {kPictures, UsePicture, "HyperGraphic"},
                {" .ole .doc ", UseEmbedded},
                {" .tem ", UseTemplate},
                {" .tav ", Export, "BrixaFlatFile"},
                {" .tav ", Export, "RTF"},
                {" .tvl ", Seek, "a.tvl"},
                {" .sup ", Seek, "tavpath.sup"},
                {" .sup ", Seek, "tavname.sup"},
                {" .atp ", UseProject},
                {" .prj ", UseOldProject}};

std::string GetKind(const fs::path& path) {
  std::string extension = path.extension();
  for (char& c : extension) c = static_cast<char>(tolower(c));
  return extension;
}
bool IsFor(const Reader& reader, const fs::path& path) {
  const std::string extension = GetKind(path);
  return !extension.empty() && reader.extensions.find(' ' + extension + ' ') != std::string_view::npos;
}
void Read(const fs::path& path) {
  for (const Reader& reader : kReaders) {
    if (!IsFor(reader, path)) continue;
    LimitTime(kMaxSeconds);
    reader.read(path, reader.argument);
  }
  if (shelf) Tav_CloseInfobase(std::exchange(shelf, nullptr));
}

// ---- Seeds ----

std::string MakeHypergraphic() {
  const std::string image =
      *platform::MakeBitmapFile(platform::EncodeBitmap({2, 1, {0xFFFF0000, 0xFF00FF00}}));
  const std::string links("\2\0\0\0\0\1\0\1\0\x63\0\x63\0\3\0\1\0\0\0Webx", 24);
  std::string file = "ZIDOVIZI";
  platform::AppendLittleEndian<uint32_t>(&file, {std::ssize(image), std::ssize(links)});
  return file + image + links;
}

void MakeSeeds() {
  Store("a.txt", "Sown on May 12, 1999\r\n\r\n\tbeans\t30\f\x1A");
  Store("a.csv", "name,year\r\n\"dog \"\"rose\"\"\",1999\r\n\"two\r\nlines\",\r\n");
  Store(
      "a.html",
      "<!DOCTYPE html><html><head><title>Roses</title><base href='b/'><style>p{color:red}</style></head>"
      "<body bgcolor=#ffeedd><h1 id=top>Roses &amp; &#8212; &eacute;</h1><p align=center>Some <b>bold<i>both"
      "</b></i><a href='a.html#top'>up</a><img src=a.png width=20 height=9 usemap='#m'><map name=m><area "
      "shape=rect coords='0,0,9,9' href=a.html></map><table border=1 width='50%'><tr><th rowspan=2>a<td "
      "colspan=3>b<tr><td><table><tr><td>in</table></table><ul><li>x<ol start=3><li>y</ol></ul><pre>a\tb\n"
      "</pre><dl><dt>d<dd>e</dl><form><select><option>o</select><textarea>t</textarea></form><!-- c -->"
      "<script>if (a<b) c()</script><frameset><frame src=b.html></frameset>");
  Store("a.hgx",
        "BRIXAHG2\r\n<IMG SRC=\"../empty.bmp\">\r\n<AREA SHAPE=RECT COORDS=\"0.0%,0.0%,50.0%,100.0%\" "
        "HREF=\"Jump?Intro\">\r\n<AREA SHAPE=POLYGON COORDS=\"10,10,90,10,50,-20\" "
        "HREF=\"Object?(FitToWindow=TRUE)Plan\">\r\n<AREA SHAPE=ELLIPSE COORDS=\"0t,0t,720t,720t\" "
        "HREF=\"Inter Infobase Jump?Guide:4.3.2.1#Intro\">\r\n<AREA SHAPE=ROUNDRECT COORDS=\"1,2,30,40\" "
        "HREF=\"Query?(RecordsWithHits=TRUE)red or \\\"a b\\\"\">\r\n");
  Store("a.hg1", MakeHypergraphic());
  Store("a.links", {"\2\2\x19\0\0\0\0\0\0\0\x98\x3A\x30\x75\3\0\x08\0\0\0\0\0Weba.org/bc", 33});
  Store(
      "a.atp",
      "// Garden\r\n/T Garden\r\n/N garden.tav\r\n/B Final Build\r\n/C a.tmp\r\n/E logs\r\n/M master.tav\r\n"
      "/F BrixaFlatFile\r\n/O {Options:Unit=1;A={b}}\r\na.tmf\r\n/. /F odd\r\n@b.atp\r\n/P secret\r\n");
  Store("a.prj",
        "-f FRTMF31.DLL -i FRSTYLE.INI\r\n-d out.tav -e logs -m master.tav -p x\r\na.tmf @b.prj\r\n");
  Store("a.tem", *templates::WriteTemplate({.header = {.caption = "Find"},
                                            .items = {{5, 5, 90, 12, 100, 0x50810080, "Edit", ""},
                                                      {5, 20, 90, 12, 1, 0x50010000, "Button", "OK"}},
                                            .query = "#R1[Field Note:#E1]#R1 or #E2",
                                            .help = "help",
                                            .encodedQuery = "ab",
                                            .encodedHelp = "c"}));
  Store("a.tvl", "[UIL]\r\n<./a/b>../empty.tav");
  Store("a.sup", "[Infobase Directory]\r\nmissing = \"../empty.tav\", x\r\n../seeds;work,/tmp\r\n");
  Store("a.ole", *ole::WriteCompoundFile(ole::MakePackage("note.txt", "Water the roses.")));
  if (const auto stream = ole::StorageToOle1(ole::MakePackage("note.txt", "Water the roses.")))
    Store("b.ole", *stream);

  // Create random documents that contain all kinds of codes, and convert them to the other formats.
  tagFLTSESSION* session = nullptr;
  Need(TavFlt_BeginConversionSessionA(tools, nullptr, nullptr, &session), "Flat files");
  session->draft = nullptr;  // write directly to the output files, without temporary ones
  const flt::OptionReader none = flt::OpenOptions(nullptr, "");
  for (uint32_t seed = 1; seed <= 4; ++seed) {
    const std::string name = "random" + std::to_string(seed) + '.';
    flat::ToTMF writer({session, none.get(), "BrixaFlatFile", {}});
    Need(writer.Open(name + "tmf"), name);
    flat::RandomDocumentGenerator(seed, MakeSink(writer)).SendDocument();
    Need(writer.Close(), name);
    for (const auto& [extension, filter] :
         {std::pair("rtf", "RTF"), std::pair("wp5", "WP5x"), std::pair("wp6", "Wp7")})
      Need(RunStep("Convert", {.file = (name + "tmf").c_str(), .tool = "BrixaFlatFile"},
                   {.file = (name + extension).c_str(), .tool = filter}),
           name + extension);
    Need(RunStep("Create", {.file = (name + "tmf").c_str(), .tool = "BrixaFlatFile"},
                 {.file = (name + "tav").c_str()}),
         name + "tav");
  }
  TavFlt_EndFilterSession(session);
}

using Seeds = std::map<std::string, std::vector<std::string>>;
Seeds CollectSeeds(std::vector<fs::path> places) {
  const fs::path sources = fs::path(platform::GetProgramPath()).parent_path().parent_path() / "sources";
  places.insert(places.end(), {"seeds", sources / "filters/word/testing", sources / "reader/help"});
  Seeds seeds;
  const auto add = [&](const fs::path& path) {
    const bool isRead =
        std::ranges::any_of(kReaders, [&](const Reader& reader) { return IsFor(reader, path); });
    if (isRead && fs::is_regular_file(path) && fs::file_size(path) <= kMaxFile / 4)
      seeds[GetKind(path)].push_back(Load(path));
  };
  for (const fs::path& place : places) {
    if (!fs::is_directory(place))
      add(place);
    else
      for (const auto& entry : fs::recursive_directory_iterator(place)) add(entry.path());
  }
  return seeds;
}

// ---- Damage ----

using Random = std::mt19937_64;
size_t Pick(Random& random, size_t below) {
  return below ? random() % below : 0;
}

// Returns a random file type. Types with more files are chosen more often.
const Seeds::value_type& AnyKind(Random& random, const Seeds& seeds) {
  size_t all = 0;
  for (const auto& [kind, files] : seeds) all += files.size();
  size_t at = Pick(random, all);
  auto found = seeds.begin();
  for (; at >= found->second.size(); ++found) at -= found->second.size();
  return *found;
}

void ChangeOnce(Random& random, std::string& bytes, const std::string& other) {
  constexpr uint32_t kExtremes[] = {0,      1,          0x7F,       0x80,       0xFF,       0x7FFF,    0x8000,
                                    0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0xFFFFFFFE, 0x10000000};
  constexpr const char* kNumbers[] = {
      "0",    "-1", "1", "32768", "65536", "2147483647", "-2147483648", "4294967296", "99999999999999999999",
      "1e300"};
  // Change the beginning more often, because it contains the positions of other parts.
  const size_t size = bytes.size(), at = Pick(random, Pick(random, 3) ? size : std::min<size_t>(size, 512));
  const auto stretch = [&](size_t from, size_t all) {
    return std::min(all - from, 1 + Pick(random, size_t{1} << Pick(random, 13)));
  };
  switch (Pick(random, 10)) {
    case 0:
      if (size) bytes[at] ^= static_cast<char>(1 << Pick(random, 8));
      return;
    case 1:
      if (size) bytes[at] = static_cast<char>(random());
      return;
    case 2:
    case 3: {
      const uint32_t value = kExtremes[Pick(random, std::size(kExtremes))];
      const size_t width = std::min(size - at, size_t{1} << Pick(random, 3));
      const bool isBig = !Pick(random, 4);
      for (size_t i = 0; i < width; ++i)
        bytes[at + i] = static_cast<char>(value >> (8 * (isBig ? width - 1 - i : i)));
      return;
    }
    case 4:
      if (!Pick(random, 4)) bytes.resize(at);
      return;
    case 5:
      bytes.erase(at, stretch(at, size));
      return;
    case 6: {
      const std::string repeated =
          bytes.substr(at, std::min<size_t>(stretch(at, size), 1 << Pick(random, 12)));
      const size_t most = size < kMaxFile ? (kMaxFile - size) / std::max<size_t>(repeated.size(), 1) : 0;
      std::string all;
      for (size_t count = std::min(most, Pick(random, size_t{2} << Pick(random, Pick(random, 6) ? 5 : 19)));
           count > 0; --count)
        all += repeated;
      bytes.insert(at, all);
      return;
    }
    case 7: {
      const size_t from = Pick(random, other.size()), count = stretch(from, other.size());
      bytes.replace(at, Pick(random, 2) ? count : 0, other, from, count);
      return;
    }
    case 8: {
      const size_t digit = bytes.find_first_of("0123456789", at);
      if (digit == bytes.npos) return;
      const size_t end = std::min(bytes.find_first_not_of("0123456789", digit), size);
      bytes.replace(digit, end - digit, kNumbers[Pick(random, std::size(kNumbers))]);
      return;
    }
    default: {
      const std::string moved = bytes.substr(at, stretch(at, size));
      bytes.erase(at, moved.size());
      bytes.insert(Pick(random, bytes.size() + 1), moved);
    }
  }
}

void Change(Random& random, std::string& bytes, const std::string& other) {
  for (size_t count = 1 + Pick(random, Pick(random, 2) ? 3 : 12); count > 0; --count)
    ChangeOnce(random, bytes, other);
}

std::string* AnyStream(Random& random, ole::StorageTree& tree) {
  if (!tree.isStorage) return &tree.bytes;
  return tree.children.empty() ? nullptr
                               : AnyStream(random, tree.children[Pick(random, tree.children.size())]);
}

std::string Damage(Random& random, const std::vector<std::string>& seeds, bool isInfobase) {
  std::string bytes = seeds[Pick(random, seeds.size())];
  const std::string& other = seeds[Pick(random, seeds.size())];
  if (isInfobase && Pick(random, 4)) {
    for (size_t count = 1 + Pick(random, 4); count > 0; --count) ForgePage(random, bytes);
    return bytes;
  }
  if (ole::IsCompoundFile(bytes) && Pick(random, 3)) {
    if (auto tree = ole::ReadCompoundFile(bytes)) {
      if (std::string* stream = AnyStream(random, *tree)) Change(random, *stream, other);
      if (auto changed = ole::WriteCompoundFile(*tree)) return *changed;
    }
  }
  Change(random, bytes, other);
  return bytes;
}

// ---- Processes ----

// Reads several files in one process, because starting a process usually takes longer than reading a file.
// The last file stays in the folder "input".
[[noreturn]] void ReadDamaged(uint64_t seed, const Seeds& seeds) {
  const rlimit file{rlim_t{512} << 20, rlim_t{512} << 20}, core{};
  setrlimit(RLIMIT_FSIZE, &file), setrlimit(RLIMIT_CORE, &core);
  if (!freopen("said", "w", stderr) || !freopen("/dev/null", "w", stdout)) _exit(2);
  setbuf(stderr, nullptr);

  Random random(seed);
  for (int i = 0; i < kInputsOfAProcess; ++i) {
    const auto& [kind, files] = AnyKind(random, seeds);
    for (const char* name : {"work", "input"}) fs::remove_all(name), fs::create_directory(name);
    fs::current_path("work");
    const std::string input = "../input/damaged" + kind;
    Store(input, Damage(random, files, kind == ".tav"));
    Read(input);
    fs::current_path("..");
    std::ofstream("count", std::ios::app) << '.';
  }
  _exit(0);
}

// Waits until the process ends, and stops it if it takes too much memory. Returns false if there was an
// error.
bool End(pid_t child) {
  int status = 0;
  while (waitpid(child, &status, WNOHANG) == 0) {
    usleep(30'000);
    size_t pages = 0, resident = 0;
    std::ifstream("/proc/" + std::to_string(child) + "/statm") >> pages >> resident;
    if (resident * getpagesize() > kMaxMemory) kill(child, SIGUSR1);
  }
  return status == 0;
}

// Returns the line that describes the error, if there is one. Errors with the same line count as the same
// error.
std::string ReasonIn(const std::string& said) {
  for (const char* sign : {"SUMMARY: ", "runtime error: ", "FAILED: "}) {
    const size_t at = said.find(sign);
    if (at == said.npos) continue;
    const size_t line = said.rfind('\n', at) + 1;
    return said.substr(line, std::min(said.find('\n', at), said.size()) - line);
  }
  return "ended without a word";
}

// Creates the folder for this run with its own settings.
void Prepare(const std::string& folder) {
  // Block network access, because damaged web pages could contain addresses.
  unshare(CLONE_NEWUSER | CLONE_NEWNET);
  fs::current_path(folder);
  for (const char* name : {"seeds", "work", "findings"}) fs::create_directory(name);
  fs::copy(fs::path(platform::GetProgramPath()).parent_path() / "settings/", "settings");
  setenv("BRIXA_SETTINGS", (folder + "/settings").c_str(), 1);
  for (const char* variable : {"TMPDIR", "TEMP"}) setenv(variable, (folder + "/work").c_str(), 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  desk::Desk_InitializeToolkit();

  uikit::g_hinstResource = uikit::LoadLocaleDLL(nullptr, 0x409, infobase_builder::kResourcePattern);
  static Nobody nobody;
  static infobase_builder::InfobaseAndFilterSession session(nobody);
  Need(session.Start(0x409), "Start");
  tools = infobase_builder::GetToolSession();
  Need(Tav_CreateSession(&manager), "Start");
  tagTAVCREATEOPTIONSA options;
  TAV_INIT(options);
  tagTAV* empty = nullptr;
  Need(Tav_CreateInfobaseA(manager, "empty.tav", &options, &empty), "An empty infobase");
  Need(Tav_CommitA(empty, nullptr, nullptr), "An empty infobase");
  Tav_CloseInfobase(empty);
  Store("empty.bmp", *platform::MakeBitmapFile(platform::EncodeBitmap({1, 1, {0xFF0000FF}})));
  // Load all modules now, so that the child processes don't have to. Don't paint anything here, because that
  // would start threads.
  for (const char* module : {"tavsrv4", "zrsrv4", "flatio", "textio", "htmlio", "rtfio", "wd97in", "wd27in",
                             "wp5x", "wp6x", "zrpict4", "zrbmp4", "zrwmf4", "zrhgx4", "zrgflt4", "zrobjui4"})
    if (!platform::LoadModule(module)) Fail(module);
}

// Reads damaged files until the time is over. Returns the number of different errors.
size_t ReadOn(int seconds, const Seeds& seeds) {
  Random random(std::random_device{}());
  std::map<std::string, size_t> reasons;
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
  for (size_t number = 0; std::chrono::steady_clock::now() < end; ++number) {
    const uint64_t seed = random();
    fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) ReadDamaged(seed, seeds);
    if (End(child)) continue;
    const fs::path input = fs::directory_iterator("input")->path();
    const std::string said = Load("said"), reason = GetKind(input) + ' ' + ReasonIn(said);
    if (++reasons[reason] > kKeptOfAKind) continue;
    const std::string name = "findings/" + std::to_string(number);
    fs::copy_file(input, name + GetKind(input));
    Store(name + ".said", said);
    printf("%s%s: %s\n", fs::absolute(name).c_str(), GetKind(input).c_str(), reason.c_str());
    fflush(stdout);
  }
  return reasons.size();
}

}  // namespace

int main(int count, char** arguments) {
  if (!getenv("ASAN_OPTIONS")) {  // these variables are only read when the process starts, so start the
                                  // program again
    setenv("ASAN_OPTIONS", "detect_leaks=0:handle_abort=1:quarantine_size_mb=16:max_allocation_size_mb=1500",
           1);
    setenv("UBSAN_OPTIONS", "print_stacktrace=1", 1);
    execv(platform::GetProgramPath().c_str(), arguments);
  }
  const int seconds = count > 1 ? atoi(arguments[1]) : 60;
  std::vector<fs::path> places;
  for (int i = 2; i < count; ++i) places.push_back(fs::absolute(arguments[i]));
  std::string folder = fs::exists("/dev/shm") ? "/dev/shm/mutations_XXXXXX" : "/tmp/mutations_XXXXXX";
  if (!mkdtemp(folder.data())) return 2;
  Prepare(folder);
  ExitOnSignals({SIGUSR1});

  size_t findings = 0;
  if (seconds == 0) {
    fs::current_path("work");
    for (const fs::path& path : places) Read(path);
  } else {
    fs::current_path("seeds");
    MakeSeeds();
    fs::current_path("..");
    findings = ReadOn(seconds, CollectSeeds(places));
    printf("%zu inputs, %zu findings\n", Load("count").size(), findings);
  }
  fs::current_path("/");
  if (findings)
    printf("They are in %s/findings\n", folder.c_str());
  else
    fs::remove_all(folder);
  fflush(nullptr);
  _exit(findings != 0);
}
