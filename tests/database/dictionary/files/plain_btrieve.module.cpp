// A record manager that keeps a file as its definition of 176 bytes, and then the rows. Keys are integers.
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace {

enum Status : int16_t {
  Done,
  Invalid = 1,
  NotOpen = 3,
  NoSuchKey = 4,
  EndOfFile = 9,
  NoFile = 12,
  TooLong = 22
};
constexpr size_t kDefinitionSize = 176;

struct Position {
  uint32_t isOpen, next;  // The row after the current one, in the order of the last read.
  char path[120];
};
static_assert(sizeof(Position) == 128);

uint32_t numberAt(const std::string& bytes, size_t offset, size_t size) {
  uint32_t number = 0;
  std::memcpy(&number, bytes.data() + offset, size);
  return number;
}

using Key = std::vector<uint32_t>;
struct File {
  std::string definition;
  std::vector<std::string> rows;

  explicit File(const char* path) {
    std::ifstream file(path, std::ios::binary);
    std::string bytes{std::istreambuf_iterator<char>(file), {}};
    if (bytes.size() < kDefinitionSize) return;
    definition = bytes.substr(0, kDefinitionSize);
    for (size_t at = kDefinitionSize; at < bytes.size(); at += rowSize())
      rows.push_back(bytes.substr(at, rowSize()));
  }
  size_t rowSize() const { return numberAt(definition, 0, 2); }

  // The numbers of a key in a row, or in a key's own bytes, where they follow each other.
  Key keyOf(const std::string& bytes, int wanted, bool isRow) const {
    Key key;
    size_t behind = 0;
    int number = 0;
    for (size_t part = 16; number <= wanted; part += 16) {
      const size_t position = numberAt(definition, part, 2) - 1, size = numberAt(definition, part + 2, 2);
      if (number == wanted) key.push_back(numberAt(bytes, isRow ? position : behind, size));
      if (number == wanted) behind += size;
      const bool hasNextPart = numberAt(definition, part + 4, 2) & 0x10;
      if (!hasNextPart) ++number;
    }
    return key;
  }
};

}  // namespace

extern "C" {

int16_t WBTRVINIT(const char* options) {
  return std::strcmp(options, "/m:64 /p:2048 /b:32 /f:60 /l:40 /u:16") ? Invalid : Done;
}
int16_t WBTRVSTOP() {
  return Done;
}

int16_t BTRCALL(uint16_t operation, void* positionBlock, void* data, uint16_t* length, void* key, uint8_t,
                int8_t keyNumber) {
  enum {
    Open,
    Close,
    Insert,
    Equal = 5,
    Next,
    GreaterOrEqual = 9,
    First = 12,
    Create = 14,
    StepNext = 24,
    StepFirst = 33
  };
  Position position;
  std::memcpy(&position, positionBlock, sizeof position);
  const auto keep = [&] {
    std::memcpy(positionBlock, &position, sizeof position);
  };

  if (operation == Create) {
    std::ofstream(static_cast<char*>(key), std::ios::binary).write(static_cast<char*>(data), *length);
    return Done;
  }
  if (operation == Open) {
    if (File(static_cast<char*>(key)).definition.empty()) return NoFile;
    position = {.isOpen = 1, .next = 0, .path = {}};
    std::strncpy(position.path, static_cast<char*>(key), sizeof position.path - 1);
    keep();
    return Done;
  }
  if (!position.isOpen) return NotOpen;
  if (operation == Close) {
    position.isOpen = 0;
    keep();
    return Done;
  }

  File file(position.path);
  if (*length < file.rowSize()) return TooLong;
  if (operation == Insert) {
    std::ofstream(position.path, std::ios::binary | std::ios::app).write(static_cast<char*>(data), *length);
    return Done;
  }
  const bool steps = operation == StepFirst || operation == StepNext;
  const auto rowKey = [&](const std::string& row) {
    return file.keyOf(row, keyNumber, true);
  };
  if (!steps) std::ranges::stable_sort(file.rows, {}, rowKey);
  if (operation == First || operation == StepFirst) position.next = 0;
  if (operation == Equal || operation == GreaterOrEqual) {
    const Key wanted = file.keyOf(std::string(static_cast<char*>(key), 255), keyNumber, false);
    position.next = uint32_t(std::ranges::lower_bound(file.rows, wanted, {}, rowKey) - file.rows.begin());
    if (operation == Equal &&
        (position.next == file.rows.size() || rowKey(file.rows[position.next]) != wanted))
      return NoSuchKey;
  }
  if (position.next >= file.rows.size()) return EndOfFile;
  *length = uint16_t(file.rowSize());
  std::memcpy(data, file.rows[position.next++].data(), file.rowSize());
  keep();
  return Done;
}
}
