/*
 * Reads and writes files of tests, runs other programs and finds the build from where the running
 * program lies. outputWithout joins these parts: it links the program into a passing folder,
 * leaves one library out and runs the copy through outputOf, so a failing case there throws here.
 */
#include "support/folder.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "platform/system/held_folder.h"

namespace fs = std::filesystem;

TestFolder::TestFolder(const std::string& within) : path(vr::makeHeldFolder(within + "/vr-files-")) {}
TestFolder::~TestFolder() {
  vr::removeHeldFolder(path);
}

std::string readFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("cannot read " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

void writeFile(const std::string& path, std::string_view bytes) {
  std::ofstream file(path, std::ios::binary);
  file.write(bytes.data(), std::streamsize(bytes.size()));
  // The flush brings write errors to light here; the destructor would swallow them.
  if (!file.flush()) throw std::runtime_error("cannot write " + path);
}

static fs::path programFolder() {
  return fs::read_symlink("/proc/self/exe").parent_path();  // build/NAME/bin
}
// From /src/build/debug/bin the three steps up lead to /src/build/debug, /src/build and /src.
std::string sourceFolder() {
  return programFolder().parent_path().parent_path().parent_path();
}
std::string modulePath(std::string_view name) {
  return programFolder() / "modules" / (std::string(name) + ".so");
}

// Other threads may start programs too. One that had our end of the pipe would keep it open.
std::string outputOf(const std::vector<std::string>& arguments) {
  std::vector<char*> argv;
  for (auto& a : arguments) argv.push_back(const_cast<char*>(a.c_str()));
  argv.push_back(nullptr);
  int ends[2];
  if (pipe2(ends, O_CLOEXEC)) throw std::runtime_error("no pipe");
  pid_t child = fork();
  if (!child) {
    // The copies made by dup2 lack the close-on-exec flag, so output and errors stay open in the
    // new program while both pipe ends close.
    dup2(ends[1], 1);
    dup2(ends[1], 2);
    execvp(argv[0], argv.data());
    // Reached only when execvp fails. _exit skips the exit handlers and buffers inherited from the
    // parent, and the nonzero status makes the parent throw.
    _exit(127);
  }
  // While the parent held this end, read would never report the end of the output.
  close(ends[1]);
  std::string output;
  char buffer[4096];
  // Reads to the end before waiting, since a child facing a full pipe would block and never exit.
  for (ssize_t n; (n = read(ends[0], buffer, sizeof buffer)) > 0;) output.append(buffer, size_t(n));
  close(ends[0]);
  int status = 0;
  waitpid(child, &status, 0);
  if (status) throw std::runtime_error(arguments[0] + " failed: " + output);
  return output;
}

std::string outputWithout(std::string_view library, const std::string& testCases) {
  const fs::path program = fs::read_symlink("/proc/self/exe"), built = programFolder();
  // Beside the programs' folder, not in it: other tests look whether that one changes.
  const TestFolder copy(built.parent_path());
  // A hard link, not a symbolic one: /proc/self/exe then names the copy, so the program takes the
  // new folder for its own.
  fs::create_hard_link(program, copy / program.filename().string());
  for (const fs::directory_entry& file : fs::directory_iterator(built))
    if (file.path().extension() == ".so" && file.path().filename() != library)
      fs::create_hard_link(file, copy / file.path().filename().string());
  for (const char* folder : {"res", "modules"}) fs::create_directory_symlink(built / folder, copy / folder);
  return outputOf({copy / program.filename().string(), "-ns", "-tc=" + testCases});
}

std::vector<std::vector<std::string>> splitRows(std::string_view output) {
  std::vector<std::vector<std::string>> rows;
  // A row begins with one empty column, so a lone 1E gives a row of one empty string, and "a", 1F,
  // "b", 1E gives a row of two columns. Only a row end adds a row.
  std::vector<std::string> row(1);
  for (const char c : output) {
    if (c == '\x1e' || c == '\0') {
      rows.push_back(row);
      row.assign(1, "");
    } else if (c == '\x1f') {
      row.emplace_back();
    } else {
      row.back() += c;
    }
  }
  return rows;
}
