#include "platform/print/cups.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <mutex>

#include "platform/system/file.h"

namespace vr {
namespace {

using Clock = std::chrono::steady_clock;
// A server that does not answer must not hold us for ever.
constexpr auto kPatience = std::chrono::seconds(20);
constexpr auto kFresh = std::chrono::seconds(10);  // so long a list of printers is good

// What a program prints, in English; nothing when it is missing, fails or takes too long.
std::optional<std::string> outputOf(const std::vector<std::string>& arguments,
                                    std::chrono::seconds patience = kPatience) {
  std::vector<char*> argv, environment;
  for (auto& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
  argv.push_back(nullptr);
  environment.push_back(const_cast<char*>("LC_ALL=C.UTF-8"));
  for (char** entry = environ; *entry; ++entry)
    if (strncmp(*entry, "LC_ALL=", 7)) environment.push_back(*entry);
  environment.push_back(nullptr);

  int ends[2];
  if (pipe2(ends, O_CLOEXEC)) return {};
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, 0, "/dev/null", O_RDONLY, 0);
  posix_spawn_file_actions_adddup2(&actions, ends[1], 1);
  posix_spawn_file_actions_addopen(&actions, 2, "/dev/null", O_WRONLY, 0);
  pid_t child = 0;
  bool started = !posix_spawnp(&child, argv[0], &actions, nullptr, argv.data(), environment.data());
  posix_spawn_file_actions_destroy(&actions);
  close(ends[1]);

  std::string output;
  auto deadline = Clock::now() + patience;
  bool ended = false;
  while (started && !ended) {
    auto left = std::chrono::duration_cast<std::chrono::milliseconds>(deadline - Clock::now()).count();
    pollfd wait{ends[0], POLLIN, 0};
    if (left <= 0) break;
    if (poll(&wait, 1, int(left)) <= 0) continue;  // the time is up, or a signal came
    char buffer[4096];
    ssize_t count = read(ends[0], buffer, sizeof buffer);
    if (count > 0) output.append(buffer, size_t(count));
    ended = count == 0;
  }
  close(ends[0]);
  if (!started) return {};
  if (!ended) kill(child, SIGKILL);
  int status = 0;
  pid_t waited;
  while ((waited = waitpid(child, &status, 0)) < 0 && errno == EINTR) {
  }
  // In a process that ignores SIGCHLD nobody learns the status. All these programs print when they succeed.
  const bool succeeded = waited < 0 ? !output.empty() : !status;
  return ended && succeeded ? std::optional(output) : std::nullopt;
}

std::vector<std::string> wordsOf(std::string_view text, std::string_view separators) {
  std::vector<std::string> words;
  while (!text.empty()) {
    size_t end = std::min(text.find_first_of(separators), text.size());
    if (end) words.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return words;
}

// The names that printers give their usual trays, and the numbers that reports have for them.
constexpr std::pair<const char*, int16_t> kTrays[] = {
    {"Upper", 1},    {"Lower", 2}, {"Middle", 3},  {"Manual", 4},         {"ManualFeed", 4},
    {"Envelope", 5}, {"Auto", 7},  {"Tractor", 8}, {"LargeCapacity", 11}, {"Cassette", 14},
};

}  // namespace

std::vector<std::string> systemPrinters() {
  static std::mutex lock;
  static Clock::time_point asked;
  static std::vector<std::string> names;
  std::lock_guard guard(lock);
  if (asked == Clock::time_point() || Clock::now() - asked > kFresh) {
    names = wordsOf(outputOf({"lpstat", "-e"}).value_or(""), "\n");
    asked = Clock::now();
  }
  return names;
}

// The program prints a line for each thing that can be chosen, such as "InputSlot/Media Source: *Auto Upper
// Lower"; the star marks the default. A tray that kTrays lacks is numbered by its position.
std::vector<std::pair<int16_t, std::string>> systemPaperSources(const std::string& printer) {
  std::vector<std::pair<int16_t, std::string>> sources;
  for (auto& line : wordsOf(outputOf({"lpoptions", "-p", printer, "-l"}).value_or(""), "\n")) {
    size_t colon = line.find(": ");
    if (!line.starts_with("InputSlot") || colon == line.npos) continue;
    for (auto& name : wordsOf(std::string_view(line).substr(colon + 2), " *")) {
      auto tray =
          std::find_if(std::begin(kTrays), std::end(kTrays), [&](auto& row) { return name == row.first; });
      sources.emplace_back(tray != std::end(kTrays) ? tray->second : int16_t(DMBIN_USER + sources.size()),
                           name);
    }
  }
  return sources;
}

bool printOnSystem(const std::string& printer, const std::string& title, const DEVMODE& mode,
                   const std::string& pdf) {
  std::vector<std::string> arguments = {"lp", "-d", printer, "-t", title, "-n", std::to_string(mode.copies)};
  auto option = [&](const std::string& text) {
    arguments.insert(arguments.end(), {"-o", text});
  };
  auto millimetres = [](int twips) {
    return std::to_string((twips * 254 + 7200) / 14400);
  };
  DEVMODE upright = mode;
  upright.orientation = DMORIENT_PORTRAIT;
  Size paper = paperTwips(upright);
  std::string size = millimetres(paper.cx) + "x" + millimetres(paper.cy) + "mm";
  option("media=custom_" + size + "_" + size);  // printers look for the paper that comes nearest
  if (mode.duplex == DMDUP_VERTICAL) option("sides=two-sided-long-edge");
  if (mode.duplex == DMDUP_HORIZONTAL) option("sides=two-sided-short-edge");
  if (mode.color == DMCOLOR_MONOCHROME) option("print-color-mode=monochrome");
  if (mode.copies > 1 && mode.collate) option("Collate=True");
  if (mode.defaultSource != DMBIN_AUTO)
    for (auto& [id, name] : systemPaperSources(printer))
      if (id == mode.defaultSource) option("InputSlot=" + name);
  arguments.insert(arguments.end(), {"--", pdf});
  const auto status = fileStatus(pdf);
  const std::chrono::seconds sending(status ? status->size >> 20
                                            : 0);  // A slow network takes a megabyte a second.
  return outputOf(arguments, kPatience + sending).has_value();
}

}  // namespace vr
