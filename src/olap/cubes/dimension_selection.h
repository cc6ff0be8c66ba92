// What a grid shows of one dimension: its members, and the generations in which they lie. The rows, or
// columns, of a dimension share one selection, and are known to belong together by that.
//
//   225 { dimension, first generation, last generation, mode }   227 { members: unique name, relation }   226
#pragma once
#include <string>
#include <vector>

#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "platform/com/com_ptr.h"

namespace vr {

class RDOlapDimensionFieldDefinition;
struct IOlapDimension;
struct IOlapMemberFilter;

struct OlapMemberItem {
  std::string uniqueName;  // see component_api.h
  int32_t relation = 0;    // an OlapRelation; the member itself belongs to each. Others are kept as they are.
};

class RDOlapDimensionSelection : public QMObject, public RefCounted {
 public:
  static constexpr int16_t kUnset = -1;
  enum Mode : uint32_t { AllMembers = 0, ListedMembers = 1 };

  RDOlapDimensionSelection() = default;  // Makes an empty object, to be filled by reading.
  explicit RDOlapDimensionSelection(std::string dimension) : dimension(std::move(dimension)) {}

  // How many rows or columns it makes; 0 while its generations are not known.
  size_t GetGenerationCount() const {
    return HasGenerations() && lastGeneration >= firstGeneration
               ? size_t(lastGeneration - firstGeneration + 1)
               : 0;
  }
  bool HasGenerations() const { return firstGeneration >= 1 && lastGeneration >= 1; }
  void ForgetGenerations() { firstGeneration = lastGeneration = kUnset; }  // Whoever changes members does so.

  ErrorCode AddMember(std::string uniqueName, int32_t relation);  // 16 bits count them: error::notSupported
  void CopyFrom(const RDOlapDimensionSelection&);                 // all but the dimension
  // Whether both select the same. Only the names of members may differ in letter case.
  bool Equals(const RDOlapDimensionSelection&) const;

  // ---- What it means in its cube
  // Answers error::fieldFilterFailed or error::dimensionFilterFailed.
  ErrorCode GetMembers(IOlapDimension&, ComPtr<IOlapMemberFilter>&) const;
  // Asks for the generations if they are not known. Answers error::generationCountFailed, also for a
  // selection without members.
  ErrorCode UpdateGenerations(IOlapDimension&);
  ErrorCode UpdateGenerations(RDOlapDimensionFieldDefinition&);  // Opens the cube only if it must.
  // The first generation of which several members are selected; the first one of all if there is none.
  ErrorCode FindDividedGeneration(IOlapDimension&, int16_t& generation);
  // Selects the members of generation `skipped` + 1, and of the `depth` generations below it. With 0 for both
  // these are the top members.
  ErrorCode SelectLevels(IOlapDimension&, int32_t skipped, int32_t depth);

  // ---- Stored forms
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode TransferArchive(QMArchive&);       // on the clipboard
  ErrorCode SerializeEx(QMArchive&) override;  // the object in an older report; it can only be read

  std::string dimension;
  int16_t firstGeneration = kUnset, lastGeneration = kUnset;  // from 1; asked of the cube when first needed
  uint32_t mode = AllMembers;
  std::vector<OlapMemberItem> members;
};

using RDOlapSelectionList = std::vector<Ref<RDOlapDimensionSelection>>;

RDOlapDimensionSelection* FindDimension(const RDOlapSelectionList&, std::string_view dimension);  // or null
Ref<RDOlapDimensionSelection> CopySelection(const RDOlapDimensionSelection&);

// Whether a member with this unique name lies so many generations below the top ones.
bool IsMemberPathAtDepth(std::string_view uniqueName, size_t depth);

}  // namespace vr
