// "Contents" of a report of version 5, an archive that is only read:
//
//   archive version   file version, major and minor   name   kind   [OLAP flag, from 0x502 on]
//   the definition   print date and time, whether they are fixed   the variables
//   the document's header   saved-data flags   has data   [the directory of saved data]
//
// The designer identity stands in side stream 1552.
#include "framework/objects/record_form.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/needs/olap.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

constexpr uint16_t kOldestArchive = 0x500, kArchiveWithOlapFlag = 0x502, kNewestArchive = 0x502;
constexpr uint16_t kWithdrawnArchive = 0x1000;  // a format that is no longer supported
constexpr uint16_t kIdentityStream = 1552;
constexpr FileVersion kArchivedVersion{5, 0}, kNewestArchivedVersion{5, 1};

ErrorCode readVersions(QMArchive& archive, uint16_t& archiveVersion) {
  FileVersion version;
  if (auto e = archive.ReadWord(archiveVersion)) return e;
  if (archiveVersion == kWithdrawnArchive) return QMSetError(error::reportVersionTooOld);
  if (auto e = archive.ReadWord(version.major)) return e;
  if (auto e = archive.ReadWord(version.minor)) return e;
  if (version > kNewestArchivedVersion) return QMSetError(error::reportFileVersionNotSupported);
  const bool known = archiveVersion >= kOldestArchive && archiveVersion <= kNewestArchive;
  return known ? 0 : QMSetError(error::unsupportedVersion);
}

}  // namespace

ErrorCode RDReportDocument::readArchivedDefinition(QMArchive& archive, uint16_t archiveVersion) {
  static constexpr ArchivedClass kClasses[] = {
      archived<RDReportFormulaInterface>("RDReportFormulaInterface")};
  registerArchivedClasses(kClasses);
  if (QMArchive* side = archive.GetSlipStream(kIdentityStream)) {
    FieldSink sideSink(*side);
    if (auto e = designerIdentity.Transfer(sideSink)) return e;
  }
  FieldSink sink(archive);
  if (auto e = archive.ReadString(reportName_)) return e;
  if (auto e = archive.ReadWordAsInt(reportKind)) return e;
  olap_ = false;
  if (archiveVersion >= kArchiveWithOlapFlag)
    if (auto e = TransferValue(sink, olap_, As::Short)) return e;
  if (auto e = RDReportDefinition::ReadArchived(*this, archive)) return e;
  if (auto e = archive.ReadLong(printDateTime_.day)) return e;
  if (auto e = archive.ReadLong(printDateTime_.seconds)) return e;
  if (auto e = TransferValue(sink, printDateFixed_, As::Short)) return e;
  return archive.ReadObject(formulaInterface_);
}

ErrorCode RDReportDocument::SerializeEx(QMArchive& archive, intptr_t withoutData) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  uint16_t archiveVersion = kNewestArchive;
  if (auto e = readVersions(archive, archiveVersion)) return e;
  fileVersion = kArchivedVersion;
  if (auto e = readArchivedDefinition(archive, archiveVersion)) return e;
  const bool hasFaultyFormula = bool(definition_->FinishLoading());
  if (auto e = QMDoc::SerializeEx(archive, withoutData)) return e;

  uint16_t savedDataFlags, hasData;
  if (auto e = archive.ReadWord(savedDataFlags)) return e;
  if (auto e = archive.ReadWord(hasData)) return e;
  bool withData = false;
  if (hasData && (hasFaultyFormula || withoutData)) {
    if (auto e = sources_->SkipDataSources(archive, archiveVersion)) return e;
  } else if (hasData) {
    if (auto e = sources_->ReadDataSources(archive, withData, archiveVersion)) return e;
  }
  ErrorCode failure = withData ? LoadArchiveParametersStream() : 0;
  if (withData && !failure && !definition_->GetOlapGrids().empty())
    failure = sources_->GetOlapGridStore().LoadArchive(archive);
  if (failure) {
    AbandonSavedData();
    withData = false;
  }
  return finishLoading(withData, withoutData ? 0 : savedDataFlags);
}

}  // namespace vr
