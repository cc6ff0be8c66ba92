// Any bytes are read as the definition of cubes without harm. As the rows of a dimension they make a tree in
// which every member can be found again by its names.
#include <cstdlib>

#include "framework/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/olap/common/cube/definition.h"
#include "plugins/olap/common/cube/members.h"

using namespace vr;
using namespace vr::cube;
using cells::Cell;

static void must(bool holds) {
  if (!holds) abort();
}

static Cell cellOf(std::string_view text) {
  return text == "-" ? Cell() : Cell::text(text);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view input(reinterpret_cast<const char*>(data), size);
  try {
    for (const CubeDefinition& cube : readDefinition(input, "a.cube").cubes) must(!cube.dimensions.empty());
  } catch (const cells::Failure&) {
  }

  // Each line is a row of two levels, with an alias for the second.
  DimensionBuilder builder("D", /*isTime=*/false, {{"one", false}, {"two", false}});
  int key = 0;
  for (std::string_view rest = input; !rest.empty();) {
    const auto next = [&](char end) {
      const size_t length = std::min(rest.find(end), rest.size());
      const std::string_view part = rest.substr(0, length);
      rest.remove_prefix(std::min(length + 1, rest.size()));
      return part;
    };
    const LevelCells row[] = {{cellOf(next(',')), {}, {}}, {cellOf(next(',')), cellOf(next('\n')), {}}};
    must(builder.addRow(Cell::decimal(key++), row));
  }
  std::vector<Dimension> dimensions;
  dimensions.push_back(builder.finish());
  const MemberNames names = nameMembers(dimensions);
  const Dimension& dimension = dimensions[0];
  for (MemberIndex i = 0; i < dimension.size(); ++i) {
    must(dimension.findByUniqueName(dimension.uniqueName(i)) == i);
    must(names.at(lowerText(dimension[i].name)).member == i);
    if (!dimension[i].alias.empty()) must(names.at(lowerText(dimension[i].alias)).member == i);
  }
  while (key-- > 0) must(dimension.keys.find(Cell::decimal(key)) != kNoMember);
  return 0;
}
