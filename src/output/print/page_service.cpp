// What viewers ask of the job: pages, where things stand, the group tree.
#include <filesystem>

#include "database/drivers/sql_blocks_api.h"
#include "database/definition/database_definition.h"
#include "engine/totals/totaller.h"
#include "framework/base/variant.h"
#include "framework/files/file.h"
#include "framework/objects/automation_error.h"
#include "output/print/output_target.h"
#include "output/print/print_export_job.h"
#include "platform/com/safe_array.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/design_columns.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

// Removes the file again if it could not be filled.
template <class Write>
ErrorCode fillTemporaryFile(std::string_view prefix, std::string& path, Write write) {
  // The path is set only once everything is written and the file is closed. On failure it keeps
  // its former value; on success the file is the caller's to remove.
  QMFile file;
  if (auto e = file.OpenTemp({}, CFile::modeReadWrite | CFile::shareExclusive, prefix)) return e;
  ErrorCode failure = guarded([&] { return write(file); });
  // A failing close counts as a failed write, since the last bytes may be lost with it.
  if (!failure) failure = file.Close();
  if (!failure) {
    path = file.GetPath();
    return 0;
  }
  // The file is let go before it is removed, because Windows refuses to delete one that is held
  // open exclusively.
  file.Abort();
  // A failure to remove the file is dropped, so that the caller learns of the error that came
  // first.
  std::error_code ignored;
  std::filesystem::remove(file.GetPath(), ignored);
  return failure;
}

// Asks for kLastPage, which FormatPage replaces by the number of the real last page. On a failure
// or a cancel, page keeps what the caller put there, which is why the callers set it to 0 first.
ErrorCode goToLastPage(PageOutputTarget& output, QMDrawContext& measuring, uint32_t& page) {
  Ref<PFFormattedPage> last;
  uint32_t number = PageOutputTarget::kLastPage;
  const ErrorCode failure = output.FormatPage(number, measuring, last);
  if (!failure && !output.IsCancelled()) page = number;
  return failure;
}

// Takes the status of the rendering, so that callers can pass their result straight through. With
// any status but S_OK neither the file nor the variant is touched.
HRESULT loadAndRemove(HRESULT status, const std::string& path, VARIANT* bytes) {
  if (status != S_OK) return status;
  const HRESULT loaded = PrintExportJob::LoadFileIntoVariant(path, bytes, VT_ARRAY | VT_UI1);
  // That has removed the file, and another process may have taken its name.
  if (loaded == S_OK) return S_OK;
  // Loading removes the file only when it succeeds, so after a failure that is left to do here.
  std::error_code ignored;
  std::filesystem::remove(path, ignored);
  return loaded;
}

// Gives the search its text. Where records follow the columns that are read, one that only the search names
// would bring more of them, and move the pages. So there it may name only columns that the report reads
// anyway.
ErrorCode compileSearch(RDReportDefinition& report, RDFormulaFieldDefinition& search,
                        const std::string& text) {
  // One formula field serves all searches of the report, so each new text replaces that of the
  // search before.
  const auto compile = [&](const std::string& given) {
    search.SetFormulaTextAndSyntax(given, FLSyntax::Vantrel);
    return search.Compile();
  };
  if (!RecordsFollowColumns(report)) return compile(text);

  if (compile({})) QMClearError();  // Until then its former columns count as used.
  // The columns in use have to be gathered before the new text is compiled, since from then on
  // those of the search would count as used too.
  FieldCollector readAnyway, named;
  for (const FieldKind kind : {FieldKind::Database, FieldKind::SQLExpression})
    for (RDFieldDefinition* column : report.GetFieldManager().GetFields(kind))
      if (column->IsUsed()) readAnyway.Add(column);
  if (auto e = compile(text)) return e;
  search.EnumerateFields(named, kAllFields);
  // If the report reads City and Country, a search that names only City ends here, compiled and
  // ready. One that names Phone as well has to pass the test below.
  if (std::ranges::none_of(named, [&](RDFieldDefinition* field) {
        return (field->IsDatabaseField() || field->IsSQLExpressionField()) && !readAnyway.Contains(field);
      }))
    return 0;

  // Data files, for one, leave out no equal records.
  DBDatabaseDefinition& database = report.GetDatabaseDefinition();
  // The search is emptied again, so that a refusal leaves none of its columns in use.
  if (compile({})) QMClearError();
  // With a cube in the database the server is not asked and this stays true, so the search is
  // refused.
  bool followsColumns = true;
  if (database.CountCubes() == 0)
    if (auto e = database.ServerCan(SQLCapability::Distinct, followsColumns)) return e;
  // A server that can leave out equal records makes their number depend on the columns: two
  // customers in the same city are one record while only City is read, but two once Phone is read
  // too. Where it cannot, the additional column does no harm and the text is compiled again.
  return followsColumns ? QMSetError(error::notSupported) : compile(text);
}

}  // namespace

// An array of 2 and 5 gives a path with two entries, the outermost first. If the argument may be
// missing and is, the answer is S_OK with an empty path; an argument of another type is a
// mismatch.
HRESULT PrintExportJob::ParseGroupPath(const VARIANT& argument, GroupPath& path, bool missingAllowed) {
  path = {};
  if (!IsVariantArray(argument, missingAllowed)) return DISP_E_TYPEMISMATCH;
  if (!IsVariantArray(argument)) return S_OK;
  QMArray<int32_t> numbers;
  if (HRESULT status = VariantToSafeArray(argument, numbers); status != S_OK) return status;
  // Tested before the loop, which writes one entry for each number.
  if (numbers.GetSize() > GroupPath::kMostLevels) return E_INVALIDARG;
  for (int32_t i = 0; i < numbers.GetSize(); ++i) path.entry[i] = uint32_t(numbers[i]);
  path.count = uint16_t(numbers.GetSize());
  return S_OK;
}

// ---- Page numbers

HRESULT PrintExportJob::GetPage(const ViewContext& view, uint32_t& page, const GUID& iid) {
  // The caller's number is taken out and 0 put in its place, so that a failure or a cancel leaves
  // 0.
  uint32_t wanted = std::exchange(page, 0);
  return runSelected(&view, "", iid, [&](PageOutputTarget& output, QMDrawContext& measuring) -> ErrorCode {
    Ref<PFFormattedPage> formatted;
    // With 5 pages so far, page 3 is known to exist and is answered without formatting. For 5, 9
    // or 0 the page is asked for, and the number may come back corrected.
    if (!wanted || wanted >= output.GetPageCountSoFar())
      if (auto e = output.FormatPageToShow(wanted, measuring, formatted)) return e;
    if (!output.IsCancelled()) page = wanted;
    return 0;
  });
}

HRESULT PrintExportJob::GetLastPageNumber(const ViewContext& view, const std::string& selection,
                                          uint32_t& page, const GUID& iid) {
  page = 0;
  return runSelected(&view, selection, iid, [&](PageOutputTarget& output, QMDrawContext& measuring) {
    return goToLastPage(output, measuring, page);
  });
}

HRESULT PrintExportJob::GetNumberOfPages(uint32_t& count, const GUID& iid) {
  count = 0;
  return runFor(nullptr, iid,
                [&](PageOutputTarget& output, QMDrawContext& measuring) {
                  // Has to be set before a page is asked for: withBuilder hands it to the data
                  // source, and drops pages that lack values, only as it starts a build.
                  output.needsAllValues = true;
                  return goToLastPage(output, measuring, count);
                },
                {.read = true, .whole = true, .asPrinted = true});
}

HRESULT PrintExportJob::IsMissingTotalPageCount(const ViewContext& view, uint32_t page, int16_t& missing,
                                                const GUID& iid) {
  return runSelected(&view, "", iid, [&](PageOutputTarget& output, QMDrawContext& measuring) {
    Ref<PFFormattedPage> formatted;
    // Comes before the page is formatted, since it settles whether the page may wait for what is
    // known later.
    output.ApplyPlaceHolders(pageOptions);
    const ErrorCode failure = output.FormatPage(page, measuring, formatted);
    // Without a page, missing keeps what the caller put there.
    if (formatted) missing = formatted->formattedBeforeCountWasKnown ? VARIANT_TRUE : VARIANT_FALSE;
    return failure;
  });
}

// ---- Finding pages

HRESULT PrintExportJob::GetPageNumberForGroup(const ViewContext& view, const std::string& selection,
                                              const VARIANT& groupPath, uint32_t& page, const GUID& iid) {
  page = 0;
  GroupPath group;
  // A malformed path is refused before any run begins.
  if (HRESULT status = ParseGroupPath(groupPath, group, /*missingAllowed=*/false); status != S_OK)
    return status;
  const HRESULT status = runSelected(&view, selection, iid,
                                     [&](PageOutputTarget& output, QMDrawContext& measuring) {
                                       return output.FindGroupPage(group, measuring, page);
                                     },
                                     {.read = true});
  // FindGroupPage does not treat a group without a page as a failure, but answers page 0. The
  // caller then gets S_OK, and only the page and the state tell that nothing was found.
  if (status == S_OK && !page) SetState(vrPrintingFailed);
  return status;
}

HRESULT PrintExportJob::SearchForText(const ViewContext& view, const std::string& selection,
                                      const std::string& text, VRSearchDirection direction, uint32_t& page,
                                      const GUID& iid) {
  // The page given is where the search begins, with 0 taken as 1. The caller's variable holds 0
  // until there is a result.
  uint32_t found = std::max(std::exchange(page, 0), 1u);
  return runSelected(
      &view, selection, iid, [&](PageOutputTarget& output, QMDrawContext& measuring) -> ErrorCode {
        // Each call begins with a new cursor, so a search that starts on the page of the last hit
        // finds the same text again. To go on, the caller has to pass a neighbouring page.
        TextCursor cursor;
        // Goes in as the page to begin with and comes back as the page of the hit, or as 0 if
        // there is none.
        if (auto e = output.SearchText({.text = text}, measuring, direction == vrForward, found, cursor))
          return e;
        page = found;
        return found ? ErrorCode() : QMSetError(error::textNotFound);
      });
}

HRESULT PrintExportJob::SearchByFormula(const ViewContext& view, const std::string& selection,
                                        const std::string& text, uint32_t& page, VRSearchDirection direction,
                                        const GUID& iid) {
  uint32_t found = std::max(std::exchange(page, 0), 1u);
  return runSelected(
      &view, selection, iid, [&](PageOutputTarget& viewed, QMDrawContext& measuring) -> ErrorCode {
        // The target passed in serves only to reach the report. The search makes a new one in
        // output_, so this one must not be used after that.
        RDReportDefinition& report = *viewed.GetDataSource()->GetDocument()->GetReportDefinition();
        RDFormulaFieldDefinition* formula = report.GetRecordSearchFormula();
        if (!formula) return QMSetError(error::notSupported);
        // The columns that only the search names are read too. Where they cannot be, the formula goes again,
        // and the report goes on with the records that it has. Otherwise it stays until the next search.
        const auto search = [&]() -> ErrorCode {
          if (auto e = compileSearch(report, *formula, text)) return e;
          // The records read so far lack the columns that the search has added. They have to go
          // before the new output reads.
          report.GetDocument()->InvalidateData();
          if (auto e = MakePageOutput(&view, {})) return e;
          auto& output = static_cast<PageOutputTarget&>(*output_);
          // A new target begins without a listener, so progress has to be connected again.
          if (displayProgress) output.SetProgressListener(progressListener);
          return output.SearchRecords(*formula, measuring, direction == vrForward, found);
        };
        if (const ErrorCode failure = search()) {
          // The error is held before the formula is compiled again, because that may raise one of
          // its own, and clearing it would lose the real cause.
          const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
          formula->SetFormulaText({});
          if (formula->Compile()) QMClearError();  // Until then its columns count as used.
          report.GetDocument()->InvalidateData();
          return QMSetCurrentError(cause);
        }
        page = found;
        // Finding nothing is reported as an error too, but it does not pass through the clean-up
        // above: the formula and the records read for it stay.
        return found ? ErrorCode() : QMSetError(error::formulaSearchNotFound);
      });
}

HRESULT PrintExportJob::DrillOnGraph(const ViewContext& view, const std::string& selection, uint32_t page,
                                     int32_t x, int32_t y, ViewContext& drilled, const GUID& iid) {
  ViewContext hit;
  const HRESULT status =
      runSelected(&view, selection, iid, [&](PageOutputTarget& output, QMDrawContext& measuring) {
        return output.HitTest(page, {x, y}, measuring, hit);
      });
  // A refused access is passed on as it is. Other failures are all turned into the one error for
  // missing detail data.
  if (status == E_ACCESSDENIED) return status;
  if (status != S_OK) {
    SetState(vrPrintingFailed);  // Charts answer a cancel where there is nothing.
    return RaiseAutomationErrorFromString(iid, error::noDetailData.value);
  }
  // A run can answer S_OK without having completed. The caller's drilled view is then left as it
  // was.
  if (GetState() != vrPrintingCompleted) return S_OK;
  // From the main report, the hit itself becomes the new view, and the group that was on view
  // becomes the one that contains it.
  if (view.reportName.empty()) {
    hit.containingGroupPath = view.groupPath;
    hit.containingGroupName = view.groupName;
    drilled = std::move(hit);
    return S_OK;
  }
  // The groups of a subreport open from where it stands in the main report.
  drilled = view;
  // Only these three come from the hit. The rest, such as the report name and the containing
  // group, still describes the subreport's place.
  drilled.groupPath = hit.groupPath;
  drilled.groupName = hit.groupName;
  drilled.drillDownLevel = hit.drillDownLevel;
  return S_OK;
}

// ---- Streams

HRESULT PrintExportJob::RenderPageToFile(const ViewContext& view, uint32_t page, std::string& path,
                                         const GUID& iid) {
  // On success the file belongs to the caller, who has to remove it.
  return runSelected(&view, "", iid, [&](PageOutputTarget& output, QMDrawContext& measuring) {
    return fillTemporaryFile("epf", path, [&](QMFileBase& file) {
      return output.RenderPageToStream(page, measuring, pageOptions, file);
    });
  });
}

HRESULT PrintExportJob::RenderEPF(const ViewContext& view, const std::string& selection, uint32_t page,
                                  VARIANT* bytes, const GUID& iid) {
  // The page goes through a temporary file that lives only within this call: loadAndRemove turns
  // it into bytes and deletes it.
  std::string path;
  const HRESULT status =
      runSelected(&view, selection, iid, [&](PageOutputTarget& output, QMDrawContext& measuring) {
        return fillTemporaryFile("epf", path, [&](QMFileBase& file) {
          return output.RenderPageToStream(page, measuring, pageOptions, file);
        });
      });
  return loadAndRemove(status, path, bytes);
}

HRESULT PrintExportJob::RenderTotallerHTML(const ViewContext* view, const GroupTreeRequest& request,
                                           std::string& path, const GUID& iid) {
  return renderTotaller(view, /*selection=*/"", request, path, iid);
}

HRESULT PrintExportJob::renderTotaller(const ViewContext* view, const std::string& selection,
                                       const GroupTreeRequest& request, std::string& path, const GUID& iid) {
  GroupPath root;
  if (HRESULT status = ParseGroupPath(request.root, root, /*missingAllowed=*/true); status != S_OK)
    return status;
  // The first child is counted from 1 in the request and from 0 in the window: 5 becomes 4, and
  // both 1 and 0 mean the beginning. The window points to root, which therefore has to outlive the
  // export.
  GroupTreeWindow window{
      .start = &root, .firstIndex = request.firstChild ? request.firstChild - 1 : 0, .depth = request.levels};
  // The limits are optional: if they are missing, the sizes of the window keep their defaults.
  // Anything else that is not an array is refused.
  if (!IsVariantArray(request.mostGroups, /*allowMissing=*/true)) return DISP_E_TYPEMISMATCH;
  if (IsVariantArray(request.mostGroups)) {
    QMWordArray sizes;
    if (HRESULT status = VariantToWordArray(request.mostGroups, sizes); status != S_OK) return status;
    if (sizes.GetSize() > GroupPath::kMostLevels) return DISP_E_TYPEMISMATCH;
    for (int32_t i = 0; i < sizes.GetSize(); ++i) window.sizes[i] = sizes[i];
  }
  return runSelected(view, selection, iid,
                     [&](PageOutputTarget& output, QMDrawContext&) {
                       return fillTemporaryFile("etf", path, [&](QMFileBase& file) {
                         // The group tree comes straight from the data source. No page is
                         // formatted for it.
                         return output.GetDataSource()->ExportTotaller(window, file);
                       });
                     },
                     {.read = true});
}

HRESULT PrintExportJob::RenderTotallerETF(const ViewContext& view, const std::string& selection,
                                          const GroupTreeRequest& request, VARIANT* bytes, const GUID& iid) {
  std::string path;
  // The path is passed by reference, so it is filled by the time loadAndRemove reads it, whichever
  // argument is evaluated first.
  return loadAndRemove(renderTotaller(&view, selection, request, path, iid), path, bytes);
}

HRESULT PrintExportJob::LoadFileIntoVariant(const std::string& path, VARIANT* bytes, VarType type) {
  // Only an array of bytes can be made; other types are refused before the file is opened, which
  // then stays in place.
  if (type != (VT_ARRAY | VT_UI1)) return E_NOTIMPL;
  std::string content;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    // Declared within the lambda, so that the file is out of scope before it is removed below.
    QMFile file;
    uint64_t length = 0;
    if (auto e = file.Open(path, CFile::modeRead)) return e;
    if (auto e = file.GetLength(length)) return e;
    content.resize(length);
    return file.ReadAll(content.data(), content.size());
  });
  if (failure) return E_FAIL;
  // As many elements as there are bytes, with the index beginning at 0.
  const SAFEARRAYBOUND bound{uint32_t(content.size()), 0};
  SAFEARRAY* array = SafeArrayCreate(VT_UI1, 1, &bound);
  void* data = nullptr;
  if (!array || SafeArrayAccessData(array, &data) != S_OK) return E_OUTOFMEMORY;
  std::ranges::copy(content, static_cast<char*>(data));
  static_cast<void>(SafeArrayUnaccessData(array));
  // The variant is written only when nothing can fail any more, so an earlier return leaves it
  // untouched. VariantInit does not free former contents, so the caller must not pass a variant
  // that still owns something. The array is the caller's from here on.
  VariantInit(bytes);
  bytes->vt = type;
  bytes->parray = array;
  // The bytes are already handed over, so a file that cannot be removed does not make the call
  // fail.
  std::error_code ignored;
  std::filesystem::remove(path, ignored);
  return S_OK;
}

}  // namespace vr
