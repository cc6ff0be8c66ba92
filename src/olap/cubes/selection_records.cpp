// How reports and the clipboard keep selections. Older reports have two forms of the members' list: the list
// alone, or one list for each of several hierarchies.
#include "framework/objects/record_form.h"
#include "olap/cubes/cube_fields.h"
#include "olap/cubes/dimension_selection.h"
#include "olap/cubes/slice_condition.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// SaveTSLV writes this mark after records 225 and 227, and LoadTSLV expects it there, so the two
// must change together.
constexpr uint16_t kEndTag = 226;
// SerializeEx reads these two: 0x500 has a list for each hierarchy, 0x501 a single list.
constexpr uint16_t kArchivedWithHierarchies = 0x500, kArchivedWithMembers = 0x501;

// Archives and records say of each name whether there is one. We always say so, even of an empty name.
ErrorCode transferName(FieldSink& sink, std::string& name) {
  // When the sink writes, the optional holds a value and the assignment below puts the same name
  // back. When it reads, a name marked as absent becomes an empty string.
  std::optional<std::string> text(name);
  if (auto e = sink.OptionalText(text)) return e;
  name = text.value_or("");
  return 0;
}

// The same code reads and writes; the sink decides which. So the order here, name before relation,
// is the stored layout, with the count ahead of it as a word.
ErrorCode transferItems(FieldSink& sink, std::vector<OlapMemberItem>& members) {
  return TransferList(sink, members, As::Word, [&](OlapMemberItem& member) -> ErrorCode {
    if (auto e = transferName(sink, member.uniqueName)) return e;
    return TransferValue(sink, member.relation, As::Compact);
  });
}

ErrorCode transferDimension(FieldSink& sink, RDOlapDimensionSelection& selection) {
  return transferName(sink, selection.dimension);
}
ErrorCode transferMembers(FieldSink& sink, RDOlapDimensionSelection& selection) {
  return transferItems(sink, selection.members);
}

// These steps serve record 225, the clipboard and older reports alike. Their order and widths are
// the stored layout, so a change here would make existing reports unreadable.
constexpr Step<RDOlapDimensionSelection> kSelectionSteps[] = {
    call<transferDimension>(),
    field<&RDOlapDimensionSelection::firstGeneration>(As::Short),
    field<&RDOlapDimensionSelection::lastGeneration>(As::Short),
    field<&RDOlapDimensionSelection::mode>(As::Compact),
};
// The members have a step list of their own because they go into a separate record, 227. The
// archive forms need no record and call transferMembers directly.
constexpr Step<RDOlapDimensionSelection> kMemberSteps[] = {call<transferMembers>()};

constexpr RecordForm<RDOlapDimensionSelection> kSelectionForm{225, kRecordVersion, 2, kSelectionSteps};
constexpr RecordForm<RDOlapDimensionSelection> kMembersForm{227, kRecordVersion, 4, kMemberSteps};

ErrorCode transferRecords(FieldSink sink, RDOlapDimensionSelection& selection) {
  if (auto e = Transfer(sink, selection, kSelectionForm)) return e;
  return Transfer(sink, selection, kMembersForm);
}

// Holds one hierarchy of form 0x500 while it is read. The hierarchy's name is read just to get
// past it; the members are what SerializeEx uses.
struct ArchivedHierarchy : QMObject {
  ErrorCode SerializeEx(QMArchive& archive) override {
    if (auto e = beginOlderForm(archive)) return e;
    FieldSink sink(archive);
    std::string name;
    if (auto e = transferName(sink, name)) return e;
    return transferItems(sink, members);
  }
  std::vector<OlapMemberItem> members;
};

}  // namespace

ErrorCode RDOlapDimensionSelection::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = transferRecords(FieldSink(stream, true), *this)) return e;
  return writeEndMark(stream, kEndTag);
}

ErrorCode RDOlapDimensionSelection::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = transferRecords(FieldSink(stream, false), *this)) return e;
  return readEndMark(stream, kEndTag);
}

// The clipboard form has the same fields in the same order as the records, but without tags or an
// end mark. The archive's direction decides whether this loads or stores.
ErrorCode RDOlapDimensionSelection::TransferArchive(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = TransferFields<RDOlapDimensionSelection>(sink, *this, kSelectionSteps)) return e;
  return transferMembers(sink, *this);
}

ErrorCode RDOlapDimensionSelection::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  uint16_t version = 0;
  if (auto e = archive.ReadVersion({kArchivedWithHierarchies, kArchivedWithMembers}, &version)) return e;
  FieldSink sink(archive);
  if (auto e = TransferFields<RDOlapDimensionSelection>(sink, *this, kSelectionSteps)) return e;
  if (version == kArchivedWithMembers) {
    if (auto e = beginOlderForm(archive)) return e;
    return transferMembers(sink, *this);
  }
  // The lists are joined in stored order: hierarchies with members A, B and then C are added as A,
  // B, C. Null entries are passed over. The names can be moved out, since the array and its
  // objects go when this function ends.
  QMOwnerArray<ArchivedHierarchy> hierarchies;
  if (auto e = SerializeObjects(archive, hierarchies)) return e;
  for (const std::unique_ptr<ArchivedHierarchy>& hierarchy : hierarchies)
    if (hierarchy)
      for (OlapMemberItem& member : hierarchy->members)
        if (auto e = AddMember(std::move(member.uniqueName), member.relation)) return e;
  return 0;
}

// ArchivedHierarchy is registered under a name other than its own. It is local to this file, so
// its registration has to stand here too.
void registerCubeClasses() {
  static constexpr ArchivedClass kClasses[] = {
      archived<RDOlapDimensionFieldDefinition>("RDOlapDimensionFieldDefinition"),
      archived<RDOlapGenerationFieldDefinition>("RDOlapGenerationFieldDefinition"),
      archived<RDOlapGridSummaryFieldDefinition>("RDOlapGridSummaryFieldDefinition"),
      archived<RDOlapDimensionSelection>("RDOlapDimensionSelection"),
      archived<ArchivedHierarchy>("RDOlapDimensionHierarchy"),
      archived<RDOlapGridQualifyDimCondition>("RDOlapGridQualifyDimCondition"),
  };
  registerArchivedClasses(kClasses);
}

}  // namespace vr
