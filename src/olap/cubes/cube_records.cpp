// How a report and the clipboard keep cubes.
#include "database/access/file_location.h"
#include "database/access/registry/connection_text.h"
#include "framework/base/path.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/database_manager.h"
#include "olap/cubes/optional_text.h"
#include "platform/system/file.h"
#include "report/definition/report_definition.h"
#include "report/document/kept_tables.h"
#include "report/document/report_document.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// Both SerializeEx methods hand this version to ReadVersion before they read anything else.
constexpr uint16_t kArchivedVersion = 0x500;
// A list is a record 104 with the number of cubes, then that many records 106, then the end mark
// 105.
constexpr uint16_t kListTag = 104, kListEndTag = 105;

// Turns a pointer to a member into a function of the form that a step needs, so one template
// serves all seven texts.
template <auto Member>
ErrorCode transferText(FieldSink& sink, OlapCubeTexts& texts) {
  return transferOptional(sink, texts.*Member);
}

// The order here is the stored order. The report's records, the clipboard and the older archive
// share these steps, so moving or inserting one changes how stored data is read in all three.
constexpr Step<OlapCubeTexts> kTextSteps[] = {
    call<transferText<&OlapCubeTexts::databaseType>>(),
    call<transferText<&OlapCubeTexts::extraText>>(),
    call<transferText<&OlapCubeTexts::driverPath>>(),
    call<transferText<&OlapCubeTexts::databaseName>>(),
    call<transferText<&OlapCubeTexts::cubeName>>(),
    call<transferText<&OlapCubeTexts::userName>>(),
    call<transferText<&OlapCubeTexts::connectionString>>(),
};

constexpr RecordForm<OlapCubeTexts> kCubeForm{106, kRecordVersion, 2, kTextSteps};

// The definitions of cubes may have been moved with the report, as data files may.
void findMovedDatabases(std::span<const Ref<RDOlapCubeInfo>> cubes, const QMDocBase* document) {
  // A null document, or one of another class, gives null here, and the stored paths stay as they
  // are.
  const auto* report = dynamic_cast<const RDReportDocument*>(document);
  if (!report) return;
  const std::string folder = folderOf(FileOfTables(*report));
  std::vector<std::string> paths;
  // The paths are gathered first, since findMovedFiles takes them together. Its answer maps each
  // stored path it found to the new one.
  for (const auto& cube : cubes) paths.push_back(cube->GetTexts().databaseName);
  std::string formerFolder;
  const std::map<std::string, std::string> moved = findMovedFiles(paths, folder, formerFolder);
  for (const auto& cube : cubes) {
    OlapCubeTexts texts = cube->GetTexts();
    const std::string& stored = texts.databaseName;
    // A name without a slash is not taken for a path: "Sales" stays, while "/data/sales" is looked
    // for, but only if no file stands there.
    if (stored.find('/') == std::string::npos || fileExists(stored)) continue;
    // This has to be a copy, because the name it replaces is a reference into texts and changes
    // with the assignment below.
    const std::string found = moved.contains(stored) ? moved.at(stored) : findStoredFile(stored, folder);
    if (!fileExists(found)) continue;
    texts.databaseName = found;
    cube->SetTexts(std::move(texts));
  }
}

// The owner of an archived object is known: it reads that object.
template <class Owner>
ErrorCode skipOwner(QMArchive& archive) {
  // The reference is read merely to move the archive past it, and the pointer is dropped.
  Owner* owner = nullptr;
  return archive.ReadObjectReference(owner);
}

}  // namespace

// ---- One cube

void RDOlapCubeInfo::dropPasswordFromText() {
  // This changes the cube itself and not a copy, so after storing, the text in memory lacks the
  // password too.
  texts_.connectionString = DBWithoutPassword(texts_.connectionString);
}

// Writes the bare texts without the record form that SaveTSLV puts around them. CopyCubeInfo reads
// them back through this same method.
ErrorCode RDOlapCubeInfo::TransferTexts(FieldSink& sink) {
  if (sink.IsStoring()) dropPasswordFromText();
  return TransferFields<OlapCubeTexts>(sink, texts_, kTextSteps);
}

ErrorCode RDOlapCubeInfo::SaveTSLV(QMTSLVStream& stream) {
  dropPasswordFromText();
  FieldSink sink(stream, true);
  return Transfer(sink, texts_, kCubeForm);
}

ErrorCode RDOlapCubeInfo::LoadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  return Transfer(sink, texts_, kCubeForm);
}

ErrorCode RDOlapCubeInfo::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  // The order is fixed by the archive: version, reference to the manager, then the texts.
  if (auto e = archive.ReadVersion({kArchivedVersion})) return e;
  if (auto e = skipOwner<RDOLAPCubeManager>(archive)) return e;
  FieldSink sink(archive);
  if (auto e = TransferFields<OlapCubeTexts>(sink, texts_, kTextSteps)) return e;
  // Older names are replaced only on this path; LoadTSLV keeps the driver path as stored.
  texts_.driverPath = OLAPDatabaseManager::MapDriverName(std::move(texts_.driverPath));
  return 0;
}

// ---- The cubes of a report

ErrorCode RDOLAPCubeManager::SaveTSLV(QMTSLVStream& stream) {
  // Must come before the count is taken, as the number written has to equal the number of cube
  // records that follow.
  RemoveUnused();
  FieldSink sink(stream, true);
  auto count = int64_t(cubes_.size());
  if (auto e = sink.Begin(kListTag, kRecordVersion, 1)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.End()) return e;
  for (const Ref<RDOlapCubeInfo>& cube : cubes_)
    if (auto e = cube->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kListEndTag);
}

ErrorCode RDOLAPCubeManager::ReadTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  int64_t count = 0;
  if (auto e = sink.Begin(kListTag, kRecordVersion, 1)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.End()) return e;
  // The cubes wait in a local list until all are read, so a record that fails halfway leaves the
  // manager as it was. A missing end mark is noticed later, when they have already been entered.
  std::vector<Ref<RDOlapCubeInfo>> stored;
  for (; count > 0; --count)
    if (auto e = stored.emplace_back(makeRef<RDOlapCubeInfo>())->LoadTSLV(stream)) return e;
  findMovedDatabases(stored, stream.document);
  for (Ref<RDOlapCubeInfo>& cube : stored) enter(std::move(cube));
  return readEndMark(stream, kListEndTag);
}

ErrorCode RDOLAPCubeManager::CopyCubeInfo(QMArchive& archive, OlapCube*& cube) {
  // The answer stays null if reading fails. On success it points to a cube that the manager owns,
  // either one that matched the description or a new one.
  cube = nullptr;
  RDOlapCubeInfo described;
  FieldSink sink(archive);
  if (auto e = described.TransferTexts(sink)) return e;
  cube = &AddCube(described);
  return 0;
}

// The stored cubes refer to their manager, so MapObject makes it known to the archive before they are read.
ErrorCode RDOLAPCubeManager::LoadFromArchive(QMArchive& archive) {
  static constexpr ArchivedClass kClasses[] = {
      archived<RDOLAPCubeManager>("RDOLAPCubeManager"),
      archived<RDOlapCubeInfo>("RDOlapCubeInfo"),
  };
  // The classes must be registered before ReadClass, which has to find the stored class among
  // them.
  registerArchivedClasses(kClasses);
  const ArchivedClass* stored = nullptr;
  if (auto e = archive.ReadClass(stored)) return e;
  // The object must be of exactly this class, because it is read into this manager and not into a
  // new one.
  if (*stored->type != typeid(*this)) return QMSetError(error::notSupported);
  archive.MapObject(this);
  return SerializeEx(archive);
}

ErrorCode RDOLAPCubeManager::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (auto e = archive.ReadVersion({kArchivedVersion})) return e;
  if (auto e = skipOwner<RDReportDefinition>(archive)) return e;
  QMOwnerArray<RDOlapCubeInfo> stored;
  // The error is kept and not returned at once: cubes read before a failure are still entered, and
  // the caller gets the error afterwards.
  const ErrorCode e = SerializeObjects(archive, stored);
  // Ownership passes from the array to a counted reference without a copy. Empty places in the
  // array are skipped.
  while (!stored.IsEmpty())
    if (std::unique_ptr<RDOlapCubeInfo> cube = stored.RemoveAt(0))
      enter(Ref<RDOlapCubeInfo>::adopt(cube.release()));
  return e;
}

}  // namespace vr
