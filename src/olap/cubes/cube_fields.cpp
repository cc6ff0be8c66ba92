/*
 * Implements the report fields through which a grid refers to its cube: a dimension field points
 * to a cube record, a generation field to a dimension field, and the measure to nothing. The first
 * two are stored in two ways: transferRecord refers to the target by its place in a list of the
 * report, so the target has to be read first, while WriteEmbeddedDescription writes out the target
 * itself. Questions about members go through GetDimension, which opens the cube when needed.
 */
#include "olap/cubes/cube_fields.h"

#include <algorithm>

#include "framework/app/message.h"
#include "olap/cubes/component_error.h"
#include "platform/com/bstr.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/field_record_sink.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kDimensionTag = 123, kGenerationTag = 124, kMeasureTag = 125;
constexpr uint16_t kValueLength = 8;

// "Level 0" is generation 1.
std::string levelName(const std::string& dimension, int16_t generation) {
  return dimension + ", Level " + std::to_string(generation - 1);
}

// An object as its place in a list. A place outside of it answers error::unsupportedVersion.
template <class T>
ErrorCode transferPlace(FieldSink& sink, const auto& list, const T* own, T*& found) {
  // The same steps serve both directions. When storing, the place of own is looked up and written:
  // the second of three items gives 1. When reading, Count replaces it with the stored place, so a
  // stored 3 fails in a list of three. After storing, found is own again, so callers can assign it
  // in either direction.
  int64_t place = std::ranges::find_if(list, [&](auto& item) { return &*item == own; }) - list.begin();
  if (sink.IsStoring() && place == int64_t(list.size())) return QMSetError(error::notSupported);
  if (auto e = sink.Count(As::Word, place)) return e;
  if (place >= int64_t(list.size())) return QMSetError(error::unsupportedVersion);
  found = dynamic_cast<T*>(&*list[size_t(place)]);
  return found ? 0 : QMSetError(error::unsupportedVersion);
}

}  // namespace

void RDOlapPlaceField::ReleaseUse() {
  // The base class releases first, so that the test sees the new state; a field no longer used but
  // still held stays. Nothing may follow removeFromOwner, because the field may not outlive it.
  RDFieldDefinition::ReleaseUse();
  if (!IsUsedOrHeld()) removeFromOwner();
}

void RDOlapPlaceField::ReleaseHold() {
  RDFieldDefinition::ReleaseHold();
  if (!IsUsedOrHeld()) removeFromOwner();
}

// ---- A dimension

RDOlapDimensionFieldDefinition::RDOlapDimensionFieldDefinition(RDFieldManagerBase* owner,
                                                               RDOlapCubeInfo& cube, std::string dimension)
    : RDOlapPlaceField(owner), cube_(&cube), dimensionName_(std::move(dimension)) {
  setFirstName(dimensionName_);
}

ErrorCode RDOlapDimensionFieldDefinition::GetDimension(ComPtr<IOlapDimension>& dimension) {
  dimension = nullptr;
  if (!cube_) return QMSetError(error::notSupported);
  ComPtr<IOlapCube> cube;
  if (auto e = cube_->FindCube(cube)) return e;
  // The kept dimension is good only for the cube it came from. After the cube is closed and opened
  // again, FindCube gives another object, and the dimension is fetched anew. openCube_ holds a
  // reference, so a new cube cannot turn up at the old one's address and pass for it.
  if (!dimension_ || cube != openCube_) {
    // Cleared first, with openCube_ set last: after a failure dimension_ is null, and the next
    // call tries again.
    dimension_ = nullptr;
    if (auto e = cube_->FindDimension(dimensionName_, dimension_)) return e;
    openCube_ = std::move(cube);
  }
  dimension = dimension_;
  return 0;
}

ErrorCode RDOlapDimensionFieldDefinition::GetMemberDisplayName(std::string_view uniqueName, bool useAliases,
                                                               std::string& text) {
  text.clear();
  ComPtr<IOlapDimension> dimension;
  if (auto e = GetDimension(dimension)) return e;
  ComPtr<IOlapMember> member;
  HRESULT h = dimension->GetMember(Bstr(uniqueName).get(), member.out());
  if (failed(h) || !member) return setComponentError(error::fieldObjectsFailed, h);
  Bstr name;
  // An alias that cannot be had, or is empty, is no error: the member's name serves instead.
  if (useAliases && succeeded(member->GetAlias(name.out()))) text = name.text();
  if (!text.empty()) return 0;
  h = member->GetName(name.out());
  if (failed(h)) return setComponentError(error::fieldNamesFailed, h);
  text = name.text();
  return 0;
}

ErrorCode RDOlapDimensionFieldDefinition::ParseGenerationName(std::string_view name, int16_t& generation,
                                                              bool& isLevel) {
  ComPtr<IOlapDimension> dimension;
  if (auto e = GetDimension(dimension)) return e;
  // Any value but 0 means that the name spoke of a level, as "Region, Level 1" does. The
  // generation comes from the component either way.
  int16_t level = 0;
  const HRESULT h = dimension->ParseGenerationName(Bstr(name).get(), &generation, &level);
  isLevel = level != 0;
  return failed(h) ? setComponentError(error::denormalizedNamesFailed, h) : 0;
}

std::string RDOlapDimensionFieldDefinition::GetDescriptiveName() const {
  // Dimension Region of cube Sales gives "Sales.Region", and just "Region" if there is no cube or
  // it has no name.
  const std::string cube = cube_ ? cube_->GetTexts().cubeName : std::string();
  return cube.empty() ? GetName() : cube + '.' + GetName();
}

ErrorCode RDOlapDimensionFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kDimensionTag, 2, [&]() -> ErrorCode {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    if (auto e = sink.Text(dimensionName_)) return e;
    const RDReportDefinition* report = GetReportDefinition();
    if (!report) return QMSetError(error::notSupported);
    // The cube is stored by its place among the report's cubes, so these must be in the cube
    // manager before the fields are read.
    RDOlapCubeInfo* cube = nullptr;
    if (auto e = transferPlace(sink, report->GetCubeManager().GetCubeInfos(), cube_.get(), cube)) return e;
    cube_ = Ref(cube);
    return 0;
  });
}

ErrorCode RDOlapDimensionFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (!cube_) return QMSetError(error::notSupported);
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteOptionalString(dimensionName_)) return e;
  // A place in this report's list would say nothing elsewhere, so the cube's texts are written in
  // full.
  FieldSink sink(archive);
  return cube_->TransferTexts(sink);
}

ErrorCode RDOlapDimensionFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  std::optional<std::string> name;
  if (auto e = archive.ReadOptionalString(name)) return e;
  dimensionName_ = name.value_or("");
  RDOlapCubeInfo* cube = nullptr;
  if (auto e = archive.ReadObjectReference(cube)) return e;
  if (!cube) return QMSetError(error::notSupported);
  cube_ = Ref(cube);
  return 0;
}

// ---- A generation

RDOlapGenerationFieldDefinition::RDOlapGenerationFieldDefinition(RDFieldManagerBase* owner,
                                                                 RDOlapDimensionFieldDefinition& dimension,
                                                                 int16_t generation)
    : RDOlapPlaceField(owner), dimension_(nullptr, &dimension), generation_(generation) {
  setFirstName(levelName(dimension.GetName(), generation));
}

RDOlapGenerationFieldDefinition::~RDOlapGenerationFieldDefinition() {
  // Called here because members such as dimension_ still exist; they are gone by the time a base
  // class destructor runs.
  beginEnding();
}

std::string RDOlapGenerationFieldDefinition::GetDescriptiveName() const {
  // Generation 2 of Region in cube Sales gives "Sales.Region, Level 1": the dimension's
  // descriptive name already has the cube in it.
  return dimension_ ? levelName(dimension_->GetDescriptiveName(), generation_) : GetName();
}

ErrorCode RDOlapGenerationFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kGenerationTag, 2, [&]() -> ErrorCode {
    if (auto e = RDFieldDefinition::transferRecord(sink)) return e;
    if (auto e = TransferValue(sink, generation_, As::Short)) return e;
    const RDFieldManager* fields = GetFieldManager();
    if (!fields) return QMSetError(error::notSupported);
    const RDFieldDefinition* own = dimension_.get();
    RDFieldDefinition* found = nullptr;
    if (auto e = transferPlace(sink, fields->GetFields(FieldKind::OlapDimension), own, found)) return e;
    // The list was asked for dimension fields only, which is what the static cast relies on. They
    // must be in the field manager before a generation is read.
    dimension_.Set(static_cast<RDOlapDimensionFieldDefinition*>(found));
    return 0;
  });
}

ErrorCode RDOlapGenerationFieldDefinition::WriteEmbeddedDescription(QMArchive& archive) const {
  if (!dimension_) return QMSetError(error::notSupported);
  if (auto e = RDFieldDefinition::WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteShort(generation_)) return e;
  // The dimension follows whole, with its cube's texts, so the description depends on no other
  // field.
  return dimension_->WriteEmbeddedDescription(archive);
}

ErrorCode RDOlapGenerationFieldDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDFieldDefinition::SerializeEx(archive)) return e;
  if (auto e = archive.ReadVersion({kFieldArchiveVersion})) return e;
  if (auto e = archive.ReadShort(generation_)) return e;
  RDFieldDefinition* field = nullptr;
  if (auto e = ReadArchived(archive, field)) return e;
  // The archive may give a field of another class or none; both come out of the cast as null and
  // fail.
  auto* dimension = dynamic_cast<RDOlapDimensionFieldDefinition*>(field);
  if (!dimension) return QMSetError(error::notSupported);
  dimension_.Set(dimension);
  return 0;
}

// ---- The measure

RDOlapGridSummaryFieldDefinition::RDOlapGridSummaryFieldDefinition(RDFieldManagerBase* owner)
    : RDFieldDefinition(owner) {
  setFirstName(resourceText(textId::olapValueField));
  SetTypeAndLength(FieldType::Number, kValueLength);
}

ErrorCode RDOlapGridSummaryFieldDefinition::transferRecord(FieldRecordSink& sink) {
  return sink.Record(kMeasureTag, 2, [&] { return RDFieldDefinition::transferRecord(sink); });
}

// ---- What the field manager asks for

ErrorCode findDimensionField(RDFieldManager& fields, OlapCube& cube, std::string_view dimension,
                             RDOlapDimensionFieldDefinition*& found) {
  RDFieldDefinition* field = nullptr;
  const ErrorCode e = fields.GetDimensionField(&cube, dimension, field);
  found = static_cast<RDOlapDimensionFieldDefinition*>(field);
  return e;
}

ErrorCode createOlapDimensionField(RDFieldManager& owner, OlapCube* cube, std::string_view name,
                                   std::unique_ptr<RDFieldDefinition>& field) {
  // A null cube, a cube of another class and an empty name fail alike, and field stays as it was.
  auto* info = dynamic_cast<RDOlapCubeInfo*>(cube);
  if (!info || name.empty()) return QMSetError(error::notSupported);
  field = std::make_unique<RDOlapDimensionFieldDefinition>(&owner, *info, std::string(name));
  return 0;
}

ErrorCode createOlapGenerationField(RDFieldManager& owner, RDFieldDefinition& dimension, uint16_t generation,
                                    std::unique_ptr<RDFieldDefinition>& field) {
  auto* of = dynamic_cast<RDOlapDimensionFieldDefinition*>(&dimension);
  // Generations count from 1 and are kept in 16 signed bits: 40000 would turn into -25536, and 0
  // would be named "Level -1".
  if (!of || generation < 1 || generation > INT16_MAX) return QMSetError(error::notSupported);
  field = std::make_unique<RDOlapGenerationFieldDefinition>(&owner, *of, int16_t(generation));
  return 0;
}

ErrorCode createOlapGridSummaryField(RDFieldManager& owner, std::unique_ptr<RDFieldDefinition>& field) {
  field = std::make_unique<RDOlapGridSummaryFieldDefinition>(&owner);
  return 0;
}

std::unique_ptr<RDFieldDefinition> makeOlapField(FieldKind kind, RDFieldManager& owner) {
  // Fields made here have no cube, no dimension and generation -1 until transferRecord or
  // SerializeEx fills them. Any kind but the first two gives the measure, so pass OLAP kinds only.
  if (kind == FieldKind::OlapDimension) return std::make_unique<RDOlapDimensionFieldDefinition>(&owner);
  if (kind == FieldKind::OlapGeneration) return std::make_unique<RDOlapGenerationFieldDefinition>(&owner);
  return std::make_unique<RDOlapGridSummaryFieldDefinition>(&owner);
}

}  // namespace vr
