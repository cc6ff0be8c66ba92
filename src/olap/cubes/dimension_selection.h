// What a grid shows of one dimension: its members, and the generations in which they lie. The rows, or
// columns, of a dimension share one selection, and are known to belong together by that.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "framework/base/ref.h"

namespace vr {

struct OlapMemberItem {
  std::string uniqueName;  // see component_api.h
  int32_t relation = 0;    // an OlapRelation; the member itself belongs to each. Others are kept as they are.
};

class RDOlapDimensionSelection : public QMRefObject {
 public:
  static constexpr int16_t kUnset = -1;
  enum Mode : uint32_t { AllMembers = 0, ListedMembers = 1 };

  explicit RDOlapDimensionSelection(std::string dimension) : dimension(std::move(dimension)) {}

  // How many rows or columns it makes; 0 while its generations are not known.
  size_t GetGenerationCount() const {
    return firstGeneration < 1 || lastGeneration < firstGeneration
               ? 0
               : size_t(lastGeneration - firstGeneration + 1);
  }

  std::string dimension;
  int16_t firstGeneration = kUnset, lastGeneration = kUnset;  // from 1; asked of the cube when first needed
  uint32_t mode = AllMembers;
  std::vector<OlapMemberItem> members;
};

using RDOlapSelectionList = std::vector<Ref<RDOlapDimensionSelection>>;

}  // namespace vr
