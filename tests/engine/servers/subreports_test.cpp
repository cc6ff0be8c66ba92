#include "report/definition/formatted_report.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/sources/parameters.h"
#include "report/sources/subreport_source.h"
#include "server_report.h"

using namespace vr;

namespace {

// Each of the goods has a subreport with all goods of its country, which is shown nowhere else.
struct Neighbours : GoodsReport {
  explicit Neighbours(BackEnd backEnd) : GoodsReport(backEnd) {
    sortBy("goods.id");
    TestDatabase(subreport.GetDatabaseDefinition()).setTables({});
    addGoods(*subreportTables, backEnd);
    must(subreport.GetFieldManager().AddParameterField("Pm-country", FieldType::String, {}, country));
    must(subreport.SetSelectionFormula(*subreport.GetRecordSelectionFormula(),
                                       "{goods.country} = {?Pm-country}", FLSyntax::Vantrel));
    must(subreport.GetFieldManager().FindFieldByName("goods.id", id));
    subreport.SetRecordSortField(0, std::make_unique<RDSortField>(id));
    auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
    links->AddLink(country, &field("goods.country"), nullptr);
    object.SetPromptingVarLinks(std::move(links));
    must(DSReportParameters::Create(document(), parameters, false));
  }

  RDReportDefinition& subreport = addSubreport(document());
  std::unique_ptr<LinkedTables> subreportTables =
      std::make_unique<LinkedTables>(subreport.GetDatabaseDefinition());
  RDSubreportObject& object =
      static_cast<RDSubreportObject&>(details().AddObject(std::make_unique<RDSubreportObject>(
          &details(), nullptr, Color{}, subreport.GetDocument()->GetSubdocumentNumber())));
  RDPromptingVarFieldDefinition* country = nullptr;
  RDFieldDefinition* id = nullptr;
  Ref<DSReportParameters> parameters;
};

}  // namespace

TEST_CASE("Each record's subreport has its own records, and equal values share them") {
  for (BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    Neighbours report(backEnd);
    must(readReport(report.document(), report.source));
    auto reader = makeRef<DSRecordReader>(*report.source);
    std::string all;
    for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNext())) {
      bool ready = false;
      must(PrepareSubreportSource(report.object, {*report.parameters}, *reader, ready));
      std::unique_ptr<DSDataSourceParameters> values;
      must(UpdateSubreportParameters(report.object, *report.parameters, *reader, values));
      DSDataSourceBase* source =
          report.subreport.GetDocument()->GetDataSourceManager()->FindDataSourceForSubreport(*values);
      REQUIRE(source);
      all += GoodsReport::textOf(*source, {report.id}) + "/ ";
    }
    CHECK(all ==
          "100 300 700 / 200 500 / 100 300 700 / 400 800 900 / 200 500 / / 100 300 700 / 400 800 900 / "
          "400 800 900 / 1000 / ");
    CHECK(report.source->GetChildren().size() == 6);  // "chile" is another value
    for (const DSDataSourceBase* child : report.source->GetChildren()) CHECK(child->IsComplete());
  }
}
