// How clients get their reports, and how long the engine works for them.
#include "automation/application/application.h"

#include <filesystem>

#include "automation/exports.h"
#include "framework/options/options_store.h"
#include "platform/com/error_info.h"
#include "report/document/report_document.h"
#include "report/fields/special_fields.h"
#include "support/client.h"
#include "support/hosted_report.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

NamedClient createApplication() {
  return NamedClient(createByClass(kApplicationClass).as<IDispatch>().get());
}

std::string describedError() {
  ComPtr<IErrorInfo> info;
  BSTR text = nullptr;
  if (GetErrorInfo(0, info.out()) != S_OK || failed(info->GetDescription(&text))) return "";
  const std::string description = textOf(text);
  SysFreeString(text);
  return description;
}

Kept<RDReportDocument> open(CMApplication& application, const std::string& path, int32_t method) {
  Result<Kept<RDReportDocument>> opened =
      application.OpenReport(path, Matching<int32_t>(application, Variant(method)));
  refuse(opened.status);
  return std::move(opened.value);
}

}  // namespace

TEST_CASE("what is no report is refused with a description") {
  TestFolder folder;
  const std::string text = folder / "letter.txt";
  writeFile(text, "Dear reader,");
  const struct {
    std::string path;
    Variant method;
    std::optional<HRESULT> status;  // none: any failure
    std::string description;
  } kCases[] = {
      {folder / "missing.rpt", Variant::missing(), hresult(0x80043AC3), "File not found."},
      {"", Variant::missing(), hresult(0x80043AC3), "File not found."},
      {text, Variant::missing(), {}, "Invalid TLV record."},
      {text, Variant(2), E_INVALIDARG, ""},
      {text, Variant("copy"), DISP_E_TYPEMISMATCH, ""},
  };
  const NamedClient application = createApplication();
  for (auto& c : kCases) {
    CAPTURE(c.path);
    const HRESULT status = application.call("OpenReport", {Variant(c.path), c.method});
    CHECK(failed(status));
    CHECK(status == c.status.value_or(status));
    if (!c.description.empty()) CHECK(describedError() == c.description);
  }
  CHECK(readFile(text) == "Dear reader,");
}

TEST_CASE("a report opens in its place or as a copy, and a new one is empty") {
  KeptReport designed;
  const std::string path = designed.save(), pages = designed.pages();
  const auto application = makeKept<CMApplication>();
  {
    const Kept<RDReportDocument> copy = open(*application, path, vrOpenReportByTempCopy);
    std::filesystem::remove(path);  // A copy needs its file no more.
    CHECK(pagesOf(*copy) == pages);
  }
  const std::string another = designed.save();
  CHECK(pagesOf(*open(*application, another, vrOpenReportByDefault)) == pages);

  const Result<Kept<RDReportDocument>> made = application->NewReport();
  REQUIRE_FALSE(made.status);
  CHECK(made.value->GetReportDefinition()->GetSections().size() == 5);
  CHECK_FALSE(made.value->IsModified());
}

TEST_CASE("the engine works until everybody has let go, and starts again") {
  const auto optionsHold = [] {
    return !GetDatabaseOptions().morePrintEngineErrorMessages;
  };
  for (int round = 1; round <= 2; ++round) {
    CAPTURE(round);
    REQUIRE(DllCanUnloadNow() == S_OK);
    std::optional<NamedClient> application = createApplication();
    CHECK((*application)("GetVersion").iVal == 2128);
    REQUIRE(application->call("SetMorePrintEngineErrorMessages", {Variant(false)}) == S_OK);

    std::optional<HostedReport> report(std::in_place);
    REQUIRE(report->stream->InitNew() == S_OK);
    application.reset();
    CHECK(optionsHold());  // The report has an application of its own.

    RDFieldManager& fields = report->document().GetReportDefinition()->GetFieldManager();
    std::optional<NamedClient> field(*fields.FindSpecialVarField(vrSVTPrintDate));
    REQUIRE(field->get());
    report.reset();
    CHECK(optionsHold());
    CHECK(DllCanUnloadNow() == S_FALSE);

    field.reset();
    CHECK_FALSE(optionsHold());
    CHECK(DllCanUnloadNow() == S_OK);
  }
}
