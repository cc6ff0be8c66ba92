// Reads the definition of cubes over star schemas: a text file, which docs/cubes.md describes. It holds names
// only, never SQL and never a password.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "plugins/olap/common/cube/texts.h"

namespace vr::cube {

// A table or column of the database, and the line that names it.
struct Place {
  std::string name;
  int line = 0;
  bool isGiven() const { return !name.empty(); }
};

enum class Operation : uint8_t { Sum, Count, Min, Max, Average };

struct MeasureDefinition {
  std::string name;
  Operation operation = Operation::Sum;
  Place column;  // Not given for a count of facts.
};

struct LevelDefinition {
  Place column;
  Place alias, order;  // They may be missing.
};

struct DimensionDefinition {
  std::string name;
  bool isTime = false;
  Place table, key;
  Place factKey;  // The column of the facts that holds the key.
  std::vector<LevelDefinition> levels;
};

struct CubeDefinition {
  std::string name;
  Place facts;
  std::vector<MeasureDefinition> measures;
  std::vector<DimensionDefinition> dimensions;
  std::vector<std::pair<std::string, std::string>> variables;  // Names with their values.
};

struct Definition {
  std::string path;
  std::string title;  // The file's name, for messages.
  Place database;     // A data source, or a file beside the definition.
  std::vector<CubeDefinition> cubes;
};

// Reading a faulty definition throws a Failure that names the line.
Definition readDefinition(std::string_view text, std::string path);
Definition loadDefinition(const std::string& path);
[[noreturn]] void failAt(const Definition&, int line, const std::string& text);

// A text as the name of a member, a dimension or a cube: in lists, tabs and backslashes part names.
std::string nameOf(std::string_view);

}  // namespace vr::cube
