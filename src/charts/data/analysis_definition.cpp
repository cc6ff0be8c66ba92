#include "charts/data/analysis_definition.h"

#include <atomic>

#include "charts/data/analysis_object.h"
#include "charts/data/grid_records.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

constexpr uint16_t kAnalysisDefinitionEnd = 285;

// Definitions of a report need different numbers, and a stored one keeps its own. The process counts them,
// and begins again when the double, by which grids number their conditions, no longer fits into 16 bits.
constexpr uint32_t kSerialIds = 0x8000;
std::atomic<uint32_t> nextSerialId = 1;

void skipSerialId(uint16_t used) {
  uint32_t next = nextSerialId;
  while (next <= used && !nextSerialId.compare_exchange_weak(next, used + 1u)) {
  }
}

// Two ids that differ by kSerialIds would number their conditions alike, so they count as the same.
bool isSerialIdTaken(const RDReportDefinition& report, uint16_t id) {
  for (const RDSection* section : report.GetSections())
    for (const auto& object : section->GetObjects()) {
      const auto* analysis = dynamic_cast<const RDAnalysisObject*>(object.get());
      if (analysis && analysis->GetDefinition() &&
          analysis->GetDefinition()->GetSerialId() % kSerialIds == id % kSerialIds)
        return true;
    }
  return false;
}

uint16_t newSerialId(const RDReportDefinition* report) {
  uint16_t id;
  do id = uint16_t(nextSerialId++ % kSerialIds);
  while (report && isSerialIdTaken(*report, id));
  return id;
}

struct AnalysisHead {
  uint16_t level = 0;
  ValueGridKind kind = ValueGridKind::Detail;  // This and the level are in the grid's own records too.
  std::optional<uint16_t> serialId;
};
ErrorCode transferSerialId(FieldSink& sink, AnalysisHead& head) {
  return TransferValue(sink, sink.IsStoring() ? *head.serialId : head.serialId.emplace(), As::Word);
}
constexpr Step<AnalysisHead> kAnalysisSteps[] = {
    field<&AnalysisHead::level>(As::Word),
    field<&AnalysisHead::kind>(As::Compact),
    call<transferSerialId>({.group = 1}),
};
constexpr RecordForm<AnalysisHead> kAnalysisForm{284, kRecordVersion, 4, kAnalysisSteps};

}  // namespace

RDAnalysisObjectDefinition::RDAnalysisObjectDefinition(RDReportDefinition* report,
                                                       std::unique_ptr<RDValueGridDefinitionBase> grid)
    : report_(report), serialId_(newSerialId(report)) {
  SetValueGridDefinition(std::move(grid));
}

RDAnalysisObjectDefinition::~RDAnalysisObjectDefinition() = default;

void RDAnalysisObjectDefinition::SetValueGridDefinition(std::unique_ptr<RDValueGridDefinitionBase> grid) {
  valueGrid_ = std::move(grid);
  if (valueGrid_) valueGrid_->SetSerialId(serialId_);
}

void RDAnalysisObjectDefinition::SetSerialId(uint16_t id) {
  if (report_ && isSerialIdTaken(*report_, id)) return;
  serialId_ = id;
  skipSerialId(id);
  if (valueGrid_) valueGrid_->SetSerialId(id);
}

std::optional<ValueGridKind> RDAnalysisObjectDefinition::GetDataKind() const {
  if (!valueGrid_) return {};
  return valueGrid_->GetKind();
}

void RDAnalysisObjectDefinition::GetUsedFields(FieldCollector& fields, FieldWalk walk) const {
  if (valueGrid_) valueGrid_->GetUsedFields(fields, walk);
}

ErrorCode RDAnalysisObjectDefinition::ResolveAfterLoad() {
  return valueGrid_ ? valueGrid_->ResolveAfterLoad() : 0;
}

// ---- Stored forms

ErrorCode RDAnalysisObjectDefinition::SaveTSLV(QMTSLVStream& stream) {
  if (!valueGrid_) return QMSetError(error::notSupported);
  FieldSink sink(stream, true);
  AnalysisHead head{valueGrid_->GetPlacementLevel(), valueGrid_->GetKind(), serialId_};
  if (auto e = Transfer(sink, head, kAnalysisForm)) return QMSetError(error::reportParametersFailed, e);
  if (auto e = valueGrid_->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kAnalysisDefinitionEnd);
}

uint16_t RDAnalysisObjectDefinition::GetFirstTag() const {
  return kAnalysisForm.tag;
}

ErrorCode RDAnalysisObjectDefinition::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = enterRecord(stream, kAnalysisForm.tag)) return e;
  // Not the derived class's own: that is what calls this function.
  return RDAnalysisObjectDefinition::LoadTSLVBody(stream);
}

ErrorCode RDAnalysisObjectDefinition::LoadTSLVBody(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  AnalysisHead head;
  if (auto e = TransferFields(sink, head, kAnalysisSteps)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (head.serialId) {
    serialId_ = *head.serialId;
    skipSerialId(serialId_);
  }
  std::unique_ptr<RDValueGridDefinitionBase> grid;
  if (auto e = RDValueGridDefinitionBase::CreateFromStream(stream, grid)) return e;
  SetValueGridDefinition(std::move(grid));
  return readEndMark(stream, kAnalysisDefinitionEnd);
}

ErrorCode RDAnalysisObjectDefinition::StoreToArchive(QMArchive& archive) {
  if (!valueGrid_) return QMSetError(error::notSupported);
  if (auto e = archive.WriteWord(uint16_t(valueGrid_->GetKind()))) return e;
  return valueGrid_->StoreToArchive(archive);
}

ErrorCode RDAnalysisObjectDefinition::LoadFromArchive(QMArchive& archive, RDSection*) {
  if (!report_) return QMSetError(error::notSupported);
  uint16_t kind;
  std::unique_ptr<RDValueGridDefinitionBase> grid;
  if (auto e = archive.ReadWord(kind)) return e;
  if (auto e = RDValueGridDefinitionBase::CreateOfKind(ValueGridKind(kind), *report_, grid)) return e;
  if (auto e = grid->LoadFromArchive(archive)) return e;
  SetValueGridDefinition(std::move(grid));
  return 0;
}

}  // namespace vr
