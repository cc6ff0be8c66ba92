// The slice of a grid: which member it shows of a dimension that stands neither on its rows nor on its
// columns. Either the member is named, or fields tell the generations from which members are taken.
//
//   228 { dimension's field, fields, [member, flag], whether there is a selection, whether fields tell }
//   [the selection's records]                           only without fields there are a member and its flag
#pragma once
#include <span>

#include "olap/cubes/cube_fields.h"
#include "olap/cubes/dimension_selection.h"
#include "olap/grid_choice.h"

namespace vr {

struct IOlapMember;

class RDOlapGridQualifyDimCondition final : public QMObjectWithDependencies {
 public:
  using Kept = std::unique_ptr<RDOlapGridQualifyDimCondition>;

  RDOlapGridQualifyDimCondition() = default;
  explicit RDOlapGridQualifyDimCondition(RDOlapDimensionFieldDefinition& dimension) {
    SetDimensionField(&dimension);
  }

  // ---- Makers. The cube is one of the report's.
  static Kept CreateCopy(const RDOlapGridQualifyDimCondition&);
  // The next two makers take the default member, and answer the errors of SetDefaultMemberFromCube.
  static ErrorCode CreateForDimensionField(RDOlapDimensionFieldDefinition&, Kept&);
  static ErrorCode CreateForDimensionName(RDFieldManager&, RDOlapCubeInfo&, std::string_view dimension,
                                          Kept&);
  // Takes the first selected member; the default one if the selection lists none.
  static ErrorCode CreateFromDescription(RDFieldManager&, RDOlapCubeInfo&, const RDOlapDimensionSelection&,
                                         Kept&);

  RDOlapDimensionFieldDefinition* GetDimensionField() const { return dimension_.get(); }
  void SetDimensionField(RDOlapDimensionFieldDefinition* field) { dimension_.Set(field); }
  std::string GetDimensionName() const { return dimension_ ? dimension_->GetDimensionName() : std::string(); }

  // ---- One member. Without a name it is the default one.
  const std::string& GetMemberName() const { return member_; }  // its unique name
  // Whether a query hands the name to the cube as it is. Otherwise it looks the member up by the unique name,
  // and hands over the member's name. Only stored reports set the flag.
  bool GetMemberFlag() const { return memberFlag_; }
  void SetMemberName(std::string uniqueName, bool flag = false);
  ErrorCode SetMemberFromObject(IOlapMember&);
  ErrorCode SetDefaultMember(IOlapDimension&);  // or error::defaultSectionFilterFailed
  ErrorCode SetDefaultMemberFromCube(RDOlapCubeInfo&);

  // ---- Members by fields, whose names tell generations. When the last field goes, the default member
  // follows.
  bool IsFieldDriven() const { return !fields_.empty(); }
  std::vector<RDFieldDefinition*> GetFields() const;
  void SetFields(std::span<RDFieldDefinition* const>);  // An older selection goes.
  RDOlapDimensionSelection* GetSelection() const { return selection_.get(); }
  void SetSelection(Ref<RDOlapDimensionSelection> selection) { selection_ = std::move(selection); }
  bool IsFieldDrivenWithoutSelection() const { return IsFieldDriven() && !selection_; }
  ErrorCode BuildSelectionFromFields();  // Selects all members of their generations, and of those between.
  // Drops the members that lie so many generations below the top ones.
  ErrorCode RefreshSelection(size_t depth);

  void GetUsedFields(FieldCollector&, FieldWalk) const;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  // ---- Stored forms
  static ErrorCode Create(QMTSLVStream&, Kept&);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);
  // Storing and loading are for the clipboard. Fields describe themselves.
  ErrorCode StoreToArchive(QMArchive&);
  ErrorCode LoadFromArchive(QMArchive&, RDFieldManager&);
  ErrorCode SerializeEx(QMArchive&) override;  // the object in an older report; it can only be read

 private:
  ErrorCode takeFirstMember(const RDOlapDimensionSelection&);

  FieldReferenceTo<RDOlapDimensionFieldDefinition> dimension_;
  std::vector<FieldReference> fields_;
  std::string member_;
  bool memberFlag_ = false;
  Ref<RDOlapDimensionSelection> selection_;
};

// ---- Lists of them
// Answers null when no slice is one of the dimension.
RDOlapGridQualifyDimCondition* FindSlice(const RDOlapGridQualifyDimConditionList&,
                                         std::string_view dimension);
void SortByName(RDOlapGridQualifyDimConditionList&);  // by the names of their dimensions
RDOlapGridQualifyDimConditionList CopySlices(const RDOlapGridQualifyDimConditionList&);
// Whether both name the same members, in any order. What fields tell is not compared.
bool SameSlices(const RDOlapGridQualifyDimConditionList&, const RDOlapGridQualifyDimConditionList&);
// Makes a slice of each described dimension but the excluded ones: a copy of the previous one, or else a new
// one.
ErrorCode BuildMemberSet(RDFieldManager&, RDOlapCubeInfo&, const PerAxis<RDOlapSelectionList>& described,
                         const RDOlapGridQualifyDimConditionList& previous,
                         std::span<const std::string> excluded, RDOlapGridQualifyDimConditionList&);

}  // namespace vr
