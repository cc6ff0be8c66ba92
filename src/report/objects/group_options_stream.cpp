// The stored forms of group options. "Top N" stands for N, whether others are discarded, and their name.
//
//   record     field, condition, direction twice, others name, top N, name field, order formula, ranking
//              summary, two flags, whether named groups follow; then, each only in newer reports: two flags |
//              name formula | hierarchical, parent field, instance field | name source
//   archive    1280, field, condition, direction, 0, linked group, named groups, others name, top N, name
//              field, order formula; in side streams the ranking summary and two flags
//   memory     for undo and the clipboard, with fields by their descriptions
#include "framework/objects/archived_class.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/objects/group_options.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kOptionsTag = 229, kOptionsEndTag = 230, kListTag = 231, kListEndTag = 232,
                   kRangeTag = 233;
// Side streams of the archive form: the first holds the ranking summary, the second the flags 0
// and 1. An archive without them still loads, as beside() then leaves the values as they are.
constexpr uint16_t kRankingStream = 1292, kFlagsStream = 1282;

// These two texts, in this order, make up a range in the records, in archives and in the memory
// form alike. A change here changes all three, so data stored before it would no longer be read
// correctly.
constexpr Step<RDValueRange> kRangeSteps[] = {field<&RDValueRange::name>(As::Text),
                                              field<&RDValueRange::condition>(As::Text)};
constexpr RecordForm<RDValueRange> kRangeRecord{kRangeTag, kRecordVersion, 2, kRangeSteps};
constexpr RecordForm<RDValueRange> kRangeArchive{0, kArchiveVersion, 0, kRangeSteps, kArchiveVersion};

// The count, what `between` transfers, and each range.
template <class Between, class Each>
ErrorCode transferRanges(FieldSink& sink, RDValueRangeList& list, Between between, Each each) {
  // When reading, the stored count replaces this one and the ranges are appended, so the caller
  // has to pass an empty list: with 2 ranges left over and 3 stored, the list would end up with 5.
  int64_t count = int64_t(list.ranges.size());
  if (auto e = sink.Count(As::Word, count)) return e;
  // The record form closes the list's own record here, between the count and the ranges. The other
  // forms have nothing to do at this point and pass nothing().
  if (auto e = between()) return e;
  for (int64_t i = 0; i < count; ++i)
    if (auto e = each(sink.IsStoring() ? list.ranges[i] : list.ranges.emplace_back())) return e;
  return 0;
}
ErrorCode nothing() {
  return 0;
}

ErrorCode transferEndMark(FieldSink& sink, uint16_t tag) {
  return sink.IsStoring() ? writeEndMark(*sink.Records(), tag) : readEndMark(*sink.Records(), tag);
}

ErrorCode transferListRecords(FieldSink& sink, RDValueRangeList& list) {
  if (auto e = sink.Begin(kListTag, kRecordVersion, 1)) return e;
  // The others mode stands before the count here, but after the ranges in the archive and memory
  // forms. The orders cannot be unified without making stored reports unreadable.
  if (auto e = TransferValue(sink, list.othersMode, As::Compact)) return e;
  if (auto e = transferRanges(
          sink, list, [&] { return sink.End(); },
          [&](RDValueRange& range) { return Transfer(sink, range, kRangeRecord); }))
    return e;
  return transferEndMark(sink, kListEndTag);
}

// In archives an object that may be missing begins with a flag that says so, and a word for its kind.
ErrorCode transferPresence(FieldSink& sink, bool& present) {
  // The flag is stored the wrong way round: an object that is there gives false and then a word 0
  // for its kind, a missing one gives true and nothing more. The kind is read to keep the place in
  // the archive and then dropped.
  bool absent = !present;
  uint16_t kind = 0;
  if (auto e = TransferValue(sink, absent, As::Short)) return e;
  present = !absent;
  return present ? TransferValue(sink, kind, As::Word) : 0;
}

ErrorCode transferListArchive(FieldSink& sink, std::optional<RDValueRangeList>& list) {
  bool present = list.has_value();
  // A missing list ends the transfer without touching `list`, which is why SerializeArchive
  // empties the named groups before it reads.
  if (auto e = transferPresence(sink, present); e || !present) return e;
  if (!sink.IsStoring()) list.emplace();
  if (auto e = sink.Archive()->TransferVersion(kArchiveVersion)) return e;
  auto each = [&](RDValueRange& range) {
    // On writing, a range is always marked as present. The flag can say otherwise only on reading,
    // and then no texts follow it.
    bool there = true;
    if (auto e = transferPresence(sink, there); e || !there) return e;
    return Transfer(sink, range, kRangeArchive);
  };
  if (auto e = transferRanges(sink, *list, nothing, each)) return e;
  return TransferValue(sink, list->othersMode, As::Word);
}

// In older reports the list and its ranges are objects of the archive.
struct ArchivedRange : QMObject, RDValueRange {
  ErrorCode SerializeEx(QMArchive& archive) override {
    FieldSink sink(archive);
    return Transfer<RDValueRange>(sink, *this, kRangeArchive);
  }
};
struct ArchivedRangeList : QMObject, RDValueRangeList {
  ErrorCode SerializeEx(QMArchive& archive) override {
    // The ranges are read as objects of their own and then copied as plain RDValueRange values, so
    // nothing of the archive's objects outlives this call. Null entries are left out.
    QMOwnerArray<ArchivedRange> read;
    FieldSink sink(archive);
    if (auto e = beginOlderForm(archive)) return e;
    if (auto e = SerializeObjects(archive, read)) return e;
    for (auto& range : read)
      if (range) ranges.push_back(*range);
    return TransferValue(sink, othersMode, As::Word);
  }
};

// Older archives name their objects by these texts, so the texts stay as they are, although two of
// the types behind them are called differently here.
constexpr ArchivedClass kArchivedClasses[] = {
    archived<RDGroupOptions>("RDGroupOptions"),
    archived<ArchivedRange>("RDValueRange"),
    archived<ArchivedRangeList>("RDValueRangeList"),
};

template <class T>
ErrorCode transferFieldOfClass(FieldSink& sink, FieldReferenceTo<T>& reference, bool asObject) {
  // The field is first read without regard to its class, through a reference that has no owner,
  // and narrowed to T afterwards.
  FieldReference any(nullptr, reference.get(), CountedAs::Hold);  // What a run keeps must not become used.
  if (auto e = asObject ? readArchivedField(*sink.Archive(), any) : transferFieldReference(sink, any))
    return e;
  reference.Set(dynamic_cast<T*>(any.get()));
  // No field at all is fine and leaves the reference empty. A field that is there but is not a T
  // fails, as the options could not use it in this role.
  return any && !reference ? QMSetError(error::unsupportedVersion) : 0;
}

}  // namespace

void registerGroupClasses() {
  registerArchivedClasses(kArchivedClasses);
}

// Each stored form of the options is a list of the steps below, which both write and read. So the options are
// taken without their const; writing does not change them.
class RDGroupOptions::Stored {
 public:
  using Steps = std::initializer_list<std::function<ErrorCode()>>;
  // The sink is held by value because beside() puts another in its place for a while. The steps
  // look at the member when they run, not when they are made, so they follow that exchange.
  Stored(const RDGroupOptions& options, FieldSink sink)
      : o(const_cast<RDGroupOptions&>(options)), sink(sink) {}

  ErrorCode record(RDGroupAreaPair* linkedGroup) {
    // The direction stands twice in the record. On reading, the second one lands in this local and
    // is dropped, so the first one counts.
    VRSortDirection again = o.direction_;
    // When writing, this says whether a list follows the record. When reading, the stored flag
    // replaces it and decides below whether a list is expected.
    bool named = o.specified_.has_value();
    if (auto e = sink.Begin(kOptionsTag, kRecordVersion, 2)) return e;
    if (auto e = all({reference(o.conditionField_), number(o.condition_, As::Compact),
                      number(o.direction_, As::Compact), number(again, As::Compact), number(o.othersName_),
                      topN(), own(o.nameField_), own(o.orderFormula_), number(o.rankingSummary, As::Word),
                      flag(0), flag(1), number(named)}))
      return e;
    // Each call to newer() stands for one extension of the record, in the order in which they
    // follow each other. Further values belong in a call of their own after the last one: put in
    // between, they would shift all that is read after them.
    if (auto e = newer({flag(2), flag(3)})) return e;
    if (auto e = newer({own(o.nameFormula_)})) return e;
    if (auto e = newer({number(o.hierarchical), reference(o.parentId_), reference(o.instanceId_)})) return e;
    if (auto e = newer({number(o.groupNameSource, As::Compact)})) return e;
    if (auto e = sink.End()) return e;
    // The list consists of records of its own, so it can start only once the options' record has
    // ended, and it must come before the end mark.
    if (named)
      if (auto e = transferListRecords(sink, sink.IsStoring() ? *o.specified_ : o.specified_.emplace()))
        return e;
    if (auto e = transferEndMark(sink, kOptionsEndTag)) return e;
    return finish(linkedGroup);
  }

  ErrorCode archive(bool older) {
    QMArchive& archive = *sink.Archive();
    // On writing, this is the pair to store. On reading, it is replaced by what the archive names
    // and reaches the options only in finish().
    RDGroupAreaPair* group = o.linkedGroup_;
    uint16_t unused = 0;
    auto olderGroups = [&]() -> ErrorCode {
      std::unique_ptr<ArchivedRangeList> list;
      if (auto e = archive.ReadBorrowedObject(group)) return e;
      if (auto e = archive.ReadObject(list)) return e;
      // Only the list itself is copied, without the archive object around it, which goes away with
      // `list`.
      if (list) o.specified_ = static_cast<RDValueRangeList&>(*list);
      return 0;
    };
    auto groups = [&] {
      if (auto e = linkedGroup(definitionOf(archive), group)) return e;
      return transferListArchive(sink, o.specified_);
    };
    // This must be set before the steps run, since reference() and own() look at it only then. It
    // chooses between fields stored as objects and fields stored as references.
    asObjects = older;
    if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
    if (auto e =
            all({reference(o.conditionField_), number(o.condition_, As::Word), number(o.direction_, As::Word),
                 number(unused), [&] { return older ? olderGroups() : groups(); }, number(o.othersName_),
                 topN(), own(o.nameField_), own(o.orderFormula_)}))
      return e;
    if (auto e = beside(kRankingStream, {number(o.rankingSummary, As::Word)})) return e;
    if (auto e = beside(kFlagsStream, {flag(0), flag(1)})) return e;
    return finish(group);
  }

  ErrorCode memory(RDReportDefinition* report, RDSection* section) {
    QMArchive& archive = *sink.Archive();
    RDGroupAreaPair* group = o.linkedGroup_;
    // The steps work on a copy. On writing, options without named groups give an empty list,
    // stored as count 0. On reading, the list starts empty and replaces the old one only after all
    // steps have succeeded.
    RDValueRangeList list = sink.IsStoring() ? o.specified_.value_or(RDValueRangeList{}) : RDValueRangeList{};
    // Report and section are needed to find or make fields on reading. StoreToMemoryArchive passes
    // null for both, which the writing branch does not look at.
    auto described = [&](FieldReference& field) {
      return [&, report, section] {
        return sink.IsStoring() ? writeFieldOrNone(archive, field.get())
                                : readFieldOrNone(archive, report->GetFieldManager(), section, field);
      };
    };
    auto namedGroups = [&] {
      auto each = [&](RDValueRange& range) {
        return TransferFields<RDValueRange>(sink, range, kRangeSteps);
      };
      // With count 0 no others mode is stored. Both directions test the same list after its
      // transfer, so they agree on whether the mode follows.
      if (auto e = transferRanges(sink, list, nothing, each); e || list.ranges.empty()) return e;
      return TransferValue(sink, list.othersMode, As::Word);
    };
    auto nameFormula = [&] {
      return sink.IsStoring()
                 ? RDFormulaFieldDefinition::SerializeConditionFormula(archive, o.nameFormula_.get())
                 : RDFormulaFieldDefinition::ReadConditionFormula(archive, report->GetFieldManager(),
                                                                  o.nameFormula_);
    };
    if (auto e =
            all({described(o.conditionField_), number(o.condition_, As::Word), number(o.direction_, As::Word),
                 namedGroups, number(o.othersName_), number(o.topOrBottomN_, As::Word),
                 number(o.rankingSummary, As::Word), number(o.discardOthers_), number(o.topNOthersName_),
                 flag(0), flag(1), flag(2), [&] { return linkedGroup(report, group); }, flag(3), nameFormula,
                 number(o.hierarchical), described(o.parentId_), described(o.instanceId_),
                 number(o.groupNameSource, As::Word)}))
      return e;
    // This also sets an empty list where none was stored; finish() turns that back into no named
    // groups at all.
    if (!sink.IsStoring()) o.specified_ = std::move(list);
    return finish(group);
  }

 private:
  static ErrorCode all(Steps steps) {
    // The first error ends the list, and values read by earlier steps stay in the options. After a
    // failed load they are therefore partly filled.
    for (auto& step : steps)
      if (auto e = step()) return e;
    return 0;
  }
  // The bytes left are tested once for the whole group of steps. If the record has ended, its
  // values stay as they were; if it ends in the middle of the group, the remaining steps still try
  // to read.
  ErrorCode newer(Steps steps) { return sink.IsStoring() || sink.BytesLeft() ? all(steps) : 0; }
  ErrorCode beside(uint16_t id, Steps steps) {
    QMArchive* side = sink.Archive()->GetSlipStream(id);
    // A stream that cannot be had is an error when writing, since values would be lost, but normal
    // when reading, where the values then keep what they had.
    if (!side) return sink.IsStoring() ? QMSetError(error::memoryFull) : 0;
    const FieldSink main = std::exchange(sink, FieldSink(*side));
    const ErrorCode failure = all(steps);
    // The main sink comes back before the result is looked at, so a failing step cannot leave the
    // later ones in the side stream.
    sink = main;
    return failure;
  }

  template <class T>
  std::function<ErrorCode()> number(T& value, As as = As::Short) {  // or a text
    // The step keeps a reference to the value, not a copy, so the value has to live until the step
    // has run. This is why locals may be passed only if their steps run in the same function.
    return [this, &value, as] {
      return TransferValue(sink, value, as);
    };
  }
  std::function<ErrorCode()> flag(size_t which) { return number(o.groupFlags[which]); }
  std::function<ErrorCode()> topN() {
    return [this] {
      return all({number(o.topOrBottomN_, As::Word), number(o.discardOthers_), number(o.topNOthersName_)});
    };
  }
  std::function<ErrorCode()> reference(FieldReference& field) {
    return [&] {
      return asObjects ? readArchivedField(*sink.Archive(), field) : transferFieldReference(sink, field);
    };
  }
  template <class T>
  std::function<ErrorCode()> own(FieldReferenceTo<T>& field) {
    return [&] {
      return transferFieldOfClass(sink, field, asObjects);
    };
  }

  ErrorCode linkedGroup(RDReportDefinition* report,
                        RDGroupAreaPair*& group) {  // by its place among the pairs
    // The fourth pair of the report is stored as true and 3. A group without a pair, or whose pair
    // the report does not list, has index -1 and is stored as false alone.
    int32_t index =
        group && group->GetReportDefinition() ? group->GetReportDefinition()->GetAreaPairIndex(group) : -1;
    bool linked = index >= 0;
    if (auto e = TransferValue(sink, linked, As::Short)) return e;
    if (auto e = linked ? TransferValue(sink, index, As::Word) : 0) return e;
    // On reading, an index past the last pair, a missing report or a pair of another class gives
    // no group instead of an error.
    const bool there = linked && report && index < report->GetAreaPairs().GetSize();
    if (!sink.IsStoring())
      group = there ? dynamic_cast<RDGroupAreaPair*>(report->GetAreaPairs()[index]) : nullptr;
    return 0;
  }

  ErrorCode finish(RDGroupAreaPair* group) {
    if (sink.IsStoring()) return 0;
    o.normaliseCondition();
    // An empty list would count as specified order without a named group, which
    // CheckSpecifiedOrder rejects, so it becomes no list.
    if (o.specified_ && o.specified_->ranges.empty()) o.specified_.reset();
    // A tree needs two different fields, one for the instance and one for its parent. If either is
    // missing or both are the same, the groups are flat again.
    if (!o.parentId_ || !o.instanceId_ || o.parentId_.get() == o.instanceId_.get()) o.hierarchical = false;
    // Without a tree the two fields are remembered but only held, so that they do not count as
    // used.
    if (!o.hierarchical)  // as in operator=
      for (FieldReference* id : {&o.instanceId_, &o.parentId_})
        *id = FieldReference(&o, id->get(), CountedAs::Hold);
    // This comes last, when all fields are in place. Null is not passed on, because a report's
    // group would then let go of the name field and formulas that were just read.
    if (group) o.SetLinkedOwner(group);
    return 0;
  }

  RDGroupOptions& o;
  FieldSink sink;
  bool asObjects = false;  // how fields stand in an older report
};

ErrorCode RDGroupOptions::SaveToStream(QMTSLVStream& stream) const {
  // The older format has no place for the tree, so saving fails before anything is written.
  if (hierarchical && stream.SaveFormat == OlderFormat)
    return QMSetError(error::hierarchicalGroupingNotInOldFormat);
  return Stored(*this, FieldSink(stream, true)).record(nullptr);
}

ErrorCode RDGroupOptions::LoadFromStream(QMTSLVStream& stream, RDGroupAreaPair* linkedGroup) {
  // A record without named groups does not touch the list, so an earlier one would survive the
  // load.
  specified_.reset();
  return Stored(*this, FieldSink(stream, false)).record(linkedGroup);
}

ErrorCode RDGroupOptions::SerializeEx(QMArchive& archive) {
  return archive.IsStoring() ? QMSetError(error::notSupported)
                             : Stored(*this, FieldSink(archive)).archive(true);
}

ErrorCode RDGroupOptions::SerializeArchive(QMArchive& archive) {
  if (!archive.IsStoring()) specified_.reset();
  return Stored(*this, FieldSink(archive)).archive(false);
}

ErrorCode RDGroupOptions::StoreToMemoryArchive(QMArchive& archive) const {
  // The class goes first, because CreateFromMemory makes the object from it before it loads the
  // contents.
  if (auto e = WriteClassOf(archive, *this)) return e;
  return Stored(*this, FieldSink(archive)).memory(nullptr, nullptr);
}

ErrorCode RDGroupOptions::LoadFromMemoryArchive(QMArchive& archive, RDReportDefinition& report,
                                                RDSection* section) {
  return Stored(*this, FieldSink(archive)).memory(&report, section);
}

ErrorCode RDGroupOptions::CopyToMemory(QMFileBase& file) const {
  QMArchive archive(file, CArchive::store, nullptr, true);
  if (auto e = StoreToMemoryArchive(archive)) return e;
  return archive.Close();
}

ErrorCode RDGroupOptions::CreateFromMemory(QMFileBase& file, RDSection& section,
                                           std::unique_ptr<RDGroupOptions>& result) {
  // The result stays null until the options are completely read, so a failed load hands out no
  // half-filled object.
  result = nullptr;
  QMArchive archive(file, CArchive::load, section.GetDocument(), true);
  std::unique_ptr<RDGroupOptions> options;
  if (auto e = CreateArchived(archive, options)) return e;
  if (auto e = options->LoadFromMemoryArchive(archive, *section.GetReportDefinition(), &section)) return e;
  result = std::move(options);
  return archive.Close();
}

}  // namespace vr
