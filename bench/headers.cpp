// What each generated header adds to a compilation, against an empty file. One that takes over 50 ms fails.
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

namespace fs = std::filesystem;

// Compiles each generated model header by itself in a child process and takes the processor time
// of the best run. main sorts the headers by time, then prints the average and the slowest against
// an empty input. It fails when there are no headers, when one does not compile, or when one
// exceeds the limit.
constexpr double kMost = 0.050;
constexpr int kRuns = 3;  // the best one counts

static double compile(const fs::path& build, const std::string& file) {  // processor seconds
  std::string generated = "-I" + (build / "generated").string(),
              sources = "-I" + (build.parent_path().parent_path() / "src").string();
  double best = 1e9;
  for (int run = 0; run < kRuns; ++run) {
    pid_t child = fork();
    if (!child) {
      execlp("c++", "c++", "-std=c++20", "-w", "-fsyntax-only", "-x", "c++", generated.c_str(),
             sources.c_str(), file.c_str(), nullptr);
      // Reached only if the compiler could not be started. _exit leaves the parent's copied output
      // buffers unwritten, and the parent sees a nonzero status.
      _exit(127);
    }
    int status = 0;
    struct rusage used;
    // The usage covers this child and the processes it waited for, such as the compiler proper
    // behind the driver.
    wait4(child, &status, 0, &used);
    if (status) {
      fprintf(stderr, "%s does not compile\n", file.c_str());
      exit(1);
    }
    auto seconds = [](const timeval& t) {
      return double(t.tv_sec) + double(t.tv_usec) * 1e-6;
    };
    best = std::min(best, seconds(used.ru_utime) + seconds(used.ru_stime));
  }
  return best;
}

int main() {
  // For /repo/out/debug/bench/headers the build is /repo/out/debug, and compile then looks for
  // sources in /repo/src.
  fs::path build = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
  std::vector<std::pair<double, std::string>> headers;
  for (auto& entry : fs::directory_iterator(build / "generated/model"))
    if (entry.path().extension() == ".h")
      headers.emplace_back(compile(build, entry.path()), entry.path().filename());
  if (headers.empty()) {
    fprintf(stderr, "no generated headers\n");
    return 1;
  }
  // Pairs sort by their seconds first, so the slowest header comes last.
  std::sort(headers.begin(), headers.end());
  double empty = compile(build, "/dev/null"), all = 0;
  for (auto& [seconds, name] : headers) all += seconds;
  double average = all / double(headers.size());
  auto& [slowest, name] = headers.back();
  printf("bench headers ratio %.2f (ours %.4f s, empty file %.4f s)\n", empty / average, average, empty);
  printf("bench headers_slowest ratio %.2f (ours %.4f s, empty file %.4f s)\n", empty / slowest, slowest,
         empty);
  printf("  the slowest is %s\n", name.c_str());
  int slow = 0;
  // fprintf returns the number of characters written, so slow is nonzero after any report.
  for (auto& [seconds, header] : headers)
    if (seconds > kMost)
      slow = fprintf(stderr, "%s takes %.0f ms to compile\n", header.c_str(), seconds * 1e3);
  return slow ? 1 : 0;
}
