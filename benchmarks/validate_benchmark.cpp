// Usage: validate_benchmark [RECORDS]
//
// Creates a flat file in which each record has a link destination and a link. Compares checking the links,
// and creating an infobase without broken links (DropLinks), with the normal Create step. Each step runs in
// its own process.
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>

#include "filters/filter_framework_interface.h"
#include "platform/temp_folder.h"

namespace {

// Records 0, 1000, 2000 and so on have a broken link, which makes 1,000 of them in a million
// records.
constexpr int kBrokenEvery = 1000;
constexpr char kSource[] = "book.tmf", kDirectory[] = "~VDB";

// The target is computed from left to right, so it is below `records` and is the number of an
// existing record. With a million records, record 127 leads to 127 * 7919 % 1,000,000 = 5,713. The
// links are therefore spread over the whole file instead of leading to neighbours.
void WriteSource(int64_t records) {
  std::ofstream out(kSource);
  for (int64_t record = 0; record < records; ++record) {
    out << "<RD><JD:Section " << record << ">This is the text of one more record, and it leads to <JL:Jump,"
        << (record % kBrokenEvery ? "section " : "nowhere ") << record * 7919 % records << ">another<EL>.\n";
  }
}

// Created only in the child process of `Measure`, so a failure can end the process with _exit, and
// the parent sees the exit code.
struct Steps {
  Steps() {
    tagTAVSESSION* manager = nullptr;
    if (Tav_Initialize(0) || Tav_CreateSession(&manager) ||
        TavFlt_BeginToolSession(manager, nullptr, 0, &tool))
      _exit(1);
    TavFlt_RegisterLogCallBackA(
        tool, [](void*, const char*, FLTLOGTYPE) {}, nullptr);
  }
  // `build` belongs to the object and is passed to each step, so the steps of one process share
  // it. `to` is null for a step without a target.
  void Run(const char* name, const char* options, const char* from, const char* to) {
    const tagFLTFILENODE source{.file = from, .tool = "BrixaFlatFile"}, target{.file = to};
    const tagFLTFILELIST input{.first = &source}, output{.first = &target};
    if (TavFlt_DoStepA(tool, name, options, 0, &build, &input, &output) == 0) return;
    fprintf(stderr, "%s: %s\n", name, TavFlt_GetErrorA());
    _exit(1);
  }

  tagTOOLSESSION* tool = nullptr;
  _FLTBUILDINFO build{.validatorDirectory = kDirectory};
};

struct Cost {
  double seconds, processorSeconds;
};

// The elapsed time begins before the fork, so it includes starting the process and initializing
// the library, for each of the compared steps alike.
Cost Measure(const char* title, const std::function<void(Steps&)>& work) {
  fflush(stdout);
  const auto start = std::chrono::steady_clock::now();
  const pid_t child = fork();
  if (child == 0) {
    Steps steps;
    work(steps);
    _exit(0);
  }
  int status = 0;
  rusage usage{};
  // wait4 returns the resources of this child alone. The status is not 0 after an error or after a
  // signal, and then no cost is returned.
  if (wait4(child, &status, 0, &usage) != child || status != 0) throw std::runtime_error(title);
  const auto seconds = [](timeval time) { return time.tv_sec + time.tv_usec / 1e6; };
  const Cost cost{std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(),
                  seconds(usage.ru_utime) + seconds(usage.ru_stime)};
  // Linux gives the peak memory in kilobytes, so dividing by 1024 gives megabytes.
  printf("%-24s %7.2f s, %7.2f s of processor, %5ld MB\n", title, cost.seconds, cost.processorSeconds,
         usage.ru_maxrss / 1024);
  return cost;
}

// A ratio above 1 means that the work took longer than Create.
void Compare(const char* title, Cost cost, Cost create) {
  printf("%s / Create: %.2f (processor %.2f)\n", title, cost.seconds / create.seconds,
         cost.processorSeconds / create.processorSeconds);
}

}  // namespace

int main(int count, char** arguments) try {
  platform::TempFolder folder;
  if (folder.Create()) throw std::runtime_error("The temporary folder");
  // The file names are relative, and the child processes inherit this folder.
  std::filesystem::current_path(folder.GetPath());
  WriteSource(count > 1 ? atoll(arguments[1]) : 1000000);

  const Cost create =
      Measure("Create", [](Steps& steps) { steps.Run("Create", nullptr, kSource, "all.tav"); });
  // Both steps run in one process and their costs are added up. The second reads the directory
  // that the first has written, so their order is fixed.
  const Cost validate = Measure("Both validation steps", [](Steps& steps) {
    steps.Run("ValToVDB", "{Options:RptErrLev=2;Stop=0}", kSource, kDirectory);
    steps.Run("ValFromVDB", nullptr, kDirectory, nullptr);
  });
  const Cost drop = Measure("Create with DropLinks",
                            [](Steps& steps) { steps.Run("CreateDropLinks", nullptr, kSource, "good.tav"); });
  Compare("Validation", validate, create);
  Compare("With DropLinks", drop, create);
} catch (const std::exception& failure) {
  fprintf(stderr, "%s has failed.\n", failure.what());
  return 1;
}
