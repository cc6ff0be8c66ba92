/*
 * Reads the cell values of a grid from its cube. Execute opens the cube, has SliceSpecBuilder
 * describe the wanted rows, columns and slices, and then retrieves the values in a way that can be
 * stopped if the component allows it. A slice may take its member from a report field, whose text
 * getFirstText fetches. If the cube does not know that member, the builder falls back on the
 * default member and clears hasFacts, and Execute then succeeds without keeping any values.
 */
#include "olap/cubes/query.h"

#include <algorithm>

#include "olap/cubes/component_error.h"
#include "olap/cubes/slice_condition.h"
#include "platform/com/bstr.h"
#include "platform/com/error_info.h"
#include "report/text/value_source.h"

namespace vr {
namespace {

// Selections keep unique names, while the slice specification is given the name that the cube
// itself answers for the member.
ErrorCode getMemberName(IOlapDimension& dimension, const std::string& uniqueName, std::string& name) {
  ComPtr<IOlapMember> member;
  HRESULT h = dimension.GetMember(Bstr(uniqueName).get(), member.out());
  if (failed(h)) return setComponentError(error::fieldObjectsFailed, h);
  Bstr found;
  h = member->GetName(found.out());
  if (failed(h)) return setComponentError(error::fieldNamesFailed, h);
  name = found.text();
  return 0;
}

// Tells the cube which members are wanted.
struct SliceSpecBuilder {
  // Execute fills these fields by position, so their order matters.
  RDOlapCubeInfo& cube;
  ODBECube2& queryCube;
  FieldValueSource& values;
  ComPtr<IOlapSliceSpec> wanted;
  // Cleared by AddMemberNames and not set again: one unknown member is enough for the grid to have
  // no facts.
  bool hasFacts = true;

  // Adds rows, then columns, then slices, and stops at the first failure. The specification in
  // wanted is then incomplete, and Execute does not use it.
  ErrorCode BuildSliceSpec(const PerAxis<RDOlapSelectionList>& dimensions,
                           const RDOlapGridQualifyDimConditionList& slices) {
    const HRESULT h = queryCube.CreateNewSliceSpecObject(wanted.out());
    if (failed(h)) return setComponentError(error::sliceSpecNotCreated, h);
    for (const auto& selection : dimensions.rows)
      if (auto e = AddAxisDimension(*selection, OlapAxis::Rows)) return e;
    for (const auto& selection : dimensions.columns)
      if (auto e = AddAxisDimension(*selection, OlapAxis::Columns)) return e;
    for (const auto& slice : slices)
      if (auto e = AddSliceDimension(*slice)) return e;
    return 0;
  }

  // Members without relatives are passed by their names, all else as a filter.
  ErrorCode AddAxisDimension(const RDOlapDimensionSelection& selection, OlapAxis axis) {
    ComPtr<IOlapDimension> dimension;
    if (auto e = cube.FindDimension(selection.dimension, dimension)) return e;
    // An empty list of members counts as plain too, and is passed on as an empty collection of
    // names.
    const bool isPlain = selection.mode == RDOlapDimensionSelection::ListedMembers &&
                         std::ranges::all_of(selection.members, [](const OlapMemberItem& member) {
                           return member.relation == int32_t(OlapRelation::Member);
                         });
    if (isPlain) {
      std::vector<std::string> names(selection.members.size());
      for (size_t i = 0; i < names.size(); ++i)
        if (auto e = getMemberName(*dimension, selection.members[i].uniqueName, names[i])) return e;
      return AddMemberNames(selection.dimension, axis, names);
    }
    ComPtr<IOlapMemberFilter> filter;
    if (auto e = selection.GetMembers(*dimension, filter)) return e;
    // The dimension is not named here, as the filter was made by the dimension itself.
    const HRESULT h = wanted->AddSliceDimFilter(int32_t(axis), filter.get());
    return failed(h) ? setComponentError(error::sliceDimNotAdded, h) : 0;
  }

  // Without a name, the cube takes the dimension's default member. A record may name one that has no facts
  // yet, such as the country of a new customer.
  ErrorCode AddSliceDimension(const RDOlapGridQualifyDimCondition& slice) {
    const std::string dimensionName = slice.GetDimensionName();
    std::string member = slice.GetMemberName();
    // The member comes from one of three places. A field gives its text as it is; a stored name
    // without the member flag is a unique name and must be translated; with the flag set, the
    // stored name is passed unchanged.
    if (slice.IsFieldDriven()) {
      if (auto e = getFirstText(slice.GetFields(), values, member)) return e;
    } else if (!slice.GetMemberFlag() && !member.empty()) {
      ComPtr<IOlapDimension> dimension;
      if (auto e = cube.FindDimension(dimensionName, dimension)) return e;
      if (auto e = getMemberName(*dimension, slice.GetMemberName(), member)) return e;
    }
    // The list has one name, or none.
    return AddMemberNames(dimensionName, OlapAxis::Slice, std::vector<std::string>(!member.empty(), member),
                          /*mayBeUnknown=*/slice.IsFieldDriven());
  }

  ErrorCode AddMemberNames(const std::string& dimension, OlapAxis axis,
                           const std::vector<std::string>& members, bool mayBeUnknown = false) {
    ComPtr<IOlapStrings> names;
    HRESULT h = queryCube.CreateNewStringCollectionObject(names.out());
    if (failed(h)) return setComponentError(error::stringCollectionNotCreated, h);
    for (const std::string& member : members)
      if (h = names->AddString(Bstr(member).get()); failed(h)) return setComponentError(error::memoryFull, h);
    h = wanted->AddSliceDim(Bstr(dimension).get(), int32_t(axis), names.get());
    // Only a field may name an unknown member. The second call leaves mayBeUnknown false, so it
    // cannot come back here, and a failure of the default member is reported.
    if (h == kOlapNoSuchMember && mayBeUnknown) {
      clearErrorInfo();
      hasFacts = false;
      return AddMemberNames(dimension, axis, {});  // The default member, so that the cube can be read.
    }
    return failed(h) ? setComponentError(error::sliceDimNotAdded, h) : 0;
  }
};

HRESULT retrieve(const ComPtr<IOlapCellValues>& values, const std::function<bool()>& shouldStop) {
  // Not every component can be stopped. Without this interface Retrieve runs to its end and
  // shouldStop is not asked.
  const ComPtr<IOlapStoppableCellValues> stoppable = values.as<IOlapStoppableCellValues>();
  if (!stoppable) return values->Retrieve();
  // The component takes a plain function and an untyped pointer, so the check travels through that
  // pointer. The const removed here is put back before the call.
  return stoppable->RetrieveUnlessStopped(
      [](void* check) { return int16_t((*static_cast<const std::function<bool()>*>(check))()); },
      const_cast<std::function<bool()>*>(&shouldStop));
}

}  // namespace

ErrorCode getFirstText(const std::vector<RDFieldDefinition*>& fields, FieldValueSource& values,
                       std::string& text) {
  // Success with an empty text means that no field had one. The caller then passes no name.
  text.clear();
  for (RDFieldDefinition* field : fields) {
    Ref<DSDataValue> value;
    if (auto e = values.GetFieldValue(*field, value)) return e;
    // Set anew for each field. It stays null for a missing value or a field that holds no text,
    // and the search goes on.
    const void* bytes = nullptr;
    if (value && IsStringOrMemoType(field->GetValueType()))
      if (auto e = value->GetValuePtr(bytes)) return e;
    // The text is copied while value still holds the bytes.
    if (bytes) text = valueText(bytes);
    if (!text.empty()) return 0;
  }
  return 0;
}

ErrorCode OLAPQuery::Execute(RDOlapCubeInfo& cube, const PerAxis<RDOlapSelectionList>& dimensions,
                             const RDOlapGridQualifyDimConditionList& slices, FieldValueSource& values,
                             const std::function<bool()>& shouldStop) {
  // Dropped first, so that after a failure no values of an earlier run remain.
  cellValues_ = nullptr;
  ComPtr<IOlapCube> opened;
  if (auto e = cube.FindCube(opened)) return e;
  const ComPtr<ODBECube2> queryCube = opened.as<ODBECube2>();
  if (!queryCube) return setComponentError(error::queryCubeMissing, E_NOINTERFACE);
  // The builder refers to the cube and the field values without owning them, and lives only as
  // long as this call.
  SliceSpecBuilder builder{cube, *queryCube, values, nullptr};
  if (auto e = guarded([&] { return builder.BuildSliceSpec(dimensions, slices); })) return e;
  ComPtr<IOlapCellValues> cellValues;
  HRESULT h = queryCube->GetCellValues(builder.wanted.get(), cellValues.out());
  if (succeeded(h)) h = retrieve(cellValues, shouldStop);
  // A stop asked for by the user is answered as such, before the general test for failure.
  if (h == kOlapCancelled) {
    clearErrorInfo();
    return QMSetError(error::userCancelled);
  }
  if (failed(h)) return setComponentError(error::cellValuesFailed, h);
  // Without facts the values are read but not kept: by the reading the cube knows which members to show.
  if (builder.hasFacts) cellValues_ = std::move(cellValues);
  return 0;
}

}  // namespace vr
