// A file that appears under its name only when it is whole. Until then it has no name, or one beside its own:
// what was there before stays. A program that dies leaves nothing, unless it dies while the file has the name
// beside its own: for a moment at the end, or from the beginning on a file system without nameless files.
#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace vr {

class WholeFile {
 public:
  WholeFile() = default;
  ~WholeFile() { abandon(); }
  WholeFile(const WholeFile&) = delete;
  WholeFile& operator=(const WholeFile&) = delete;

  // Each answers 0 or errno. A failed write is remembered: nothing more is written, and finish answers it.
  [[nodiscard]] int create(const std::string& path);
  void write(std::string_view);
  void flush();  // for those who must know at once whether there is room
  [[nodiscard]] int seek(int origin, int64_t offset, uint64_t& position);  // as lseek does
  // Afterwards the file is on the disk and under its name. With `nextName` it replaces no other: while its
  // name is taken, it gets the next one.
  [[nodiscard]] int finish(const std::function<std::string()>& nextName = nullptr);
  void abandon();

  uint64_t size() const { return size_; }  // of all that was written, also over something else
  int error() const { return error_; }  // also while another thread writes

 private:
  int giveName(bool replaces);

  std::string path_, folder_, temporary_, buffer_;
  int descriptor_ = -1;
  std::atomic<int> error_ = 0;
  uint64_t size_ = 0;
};

}  // namespace vr
