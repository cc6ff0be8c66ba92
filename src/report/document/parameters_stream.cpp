// The parameter sets that a main report's saved data were read with, and their stream
// "ReportParametersStream":
//
//   303 { count of the sets without alerts, count of those with alerts }   the ones   the others   304
//
// An older report's is an archive: a count, then the sets.
#include "framework/objects/archive.h"
#include "report/document/document_streams.h"
#include "report/document/report_document.h"
#include "report/sources/parameters.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

constexpr std::string_view kParametersStream = "ReportParametersStream";
constexpr uint16_t kParametersEnd = 304;

struct Counts {
  uint16_t plain = 0, withAlerts = 0;
};
constexpr Step<Counts> kCountSteps[] = {
    field<&Counts::plain>(As::Word),
    field<&Counts::withAlerts>(As::Word, {.group = 1}),
};
constexpr RecordForm<Counts> kCountForm{303, kContentsVersion, 1, kCountSteps};

}  // namespace

// ---- The list

void RDReportDocument::listParameterSet(DSReportParameters& set) {
  set.listedIn_ = this;
  parameterSets_.push_back(&set);
}

void RDReportDocument::AddParameterSet(DSReportParameters& set) {
  RDReportDocument& main = GetMainReport();
  auto isEqual = [&](const DSReportParameters* held) {
    return held->IsEqual(&set);
  };
  if (!set.listedIn_ && std::ranges::none_of(main.parameterSets_, isEqual)) main.listParameterSet(set);
}

void RDReportDocument::KeepParameterSet(Ref<DSReportParameters> set) {
  AddParameterSet(*set);
  if (set->listedIn_) GetMainReport().loadedParameterSets_.push_back(std::move(set));
}

void RDReportDocument::RemoveParameterSet(DSReportParameters& set) {
  RDReportDocument& main = GetMainReport();
  if (!std::erase(main.parameterSets_, &set)) return;
  set.listedIn_ = nullptr;
  std::erase(main.loadedParameterSets_, &set);
}

void RDReportDocument::removeParameterSets(const std::function<bool(DSReportParameters&)>& goes) {
  for (DSReportParameters* set : std::vector(GetMainReport().parameterSets_))
    if (goes(*set)) RemoveParameterSet(*set);
}

// The values go with discarded data, and the next run asks for them again. These are all sets, for only other
// programs write files with an option word. A print job that goes on with its set lists it anew. A subreport
// leaves the sets of other reports.
void RDReportDocument::DropParameterSetsWithoutValues() {
  removeParameterSets([&](DSReportParameters& set) {
    return !set.optionWord && (!IsSubreport() || set.GetReport() == this);
  });
}

// A subreport drops its own sets, and its entries in those of the main report.
void RDReportDocument::dropParameterSets() {
  removeParameterSets([&](DSReportParameters& set) {
    if (!IsSubreport() || set.GetReport() == this) return true;
    set.Remove(*this);
    return false;
  });
}

// ---- The stream

ErrorCode RDReportDocument::WriteParameterRecords(QMTSLVStream& stream) {
  if (IsSubreport()) return 0;
  std::vector<DSReportParameters*> sets = parameterSets_;
  if (sets.size() > UINT16_MAX) return QMSetError(error::notSupported);
  const auto withAlerts = size_t(sets.end() - std::stable_partition(sets.begin(), sets.end(), [](auto* set) {
                                   return !set->AnyHasAlerts();
                                 }));
  Counts counts{uint16_t(sets.size() - withAlerts), uint16_t(withAlerts)};
  if (auto e = writeRecord(stream, counts, kCountForm)) return e;
  for (DSReportParameters* set : sets)
    if (auto e = set->SaveTSLV(stream)) return e;
  return writeMark(stream, kParametersEnd, kContentsVersion);
}

ErrorCode RDReportDocument::SaveParametersStream(SaveFormat format) {
  if (IsSubreport()) return 0;
  DocumentStream stream(*this, kContentsVersion, format);
  if (!stream.Create(0, kParametersStream)) return QMSetError(error::parametersNotSaved);
  const ErrorCode failure = stream.Finish(WriteParameterRecords(stream));
  if (!failure) return 0;
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  stream.CloseAndDrop();
  return QMSetErrorWithCause(error::parametersNotSaved, cause);
}

ErrorCode RDReportDocument::ReadParameterRecords(QMTSLVStream& stream) {
  Counts counts;
  if (auto e = readRecord(stream, counts, kCountForm, kParametersEnd)) return e;
  for (int32_t left = counts.plain + counts.withAlerts; left > 0; --left) {
    Ref<DSReportParameters> set;
    if (auto e = DSReportParameters::CreateFromTSLV(stream, set)) return e;
    KeepParameterSet(std::move(set));
  }
  return readMark(stream, kParametersEnd, kParametersEnd, kContentsVersion);
}

ErrorCode RDReportDocument::LoadParametersStream(SaveFormat format) {
  DocumentStream stream(*this, kContentsVersion, format);
  if (IsSubreport() || !stream.Open(0, kParametersStream)) return 0;
  const ErrorCode failure = guarded([&] { return ReadParameterRecords(stream); });
  stream.CloseAndDrop();
  return withCause(error::parametersNotLoaded, failure);
}

ErrorCode RDReportDocument::LoadArchiveParametersStream() {
  if (IsSubreport()) return 0;
  bool exists;
  return withCause(
      error::parametersNotLoaded,
      readArchivedStream(*this, 0, kParametersStream, exists, [&](QMArchive& archive) -> ErrorCode {
        uint16_t count = 0;
        if (auto e = archive.ReadWord(count)) return e;
        for (; count > 0; --count) {
          Ref<DSReportParameters> set;
          if (auto e = DSReportParameters::ReadFromArchive(archive, set)) return e;
          if (set) listParameterSet(*loadedParameterSets_.emplace_back(std::move(set)));
        }
        return 0;
      }));
}

}  // namespace vr
