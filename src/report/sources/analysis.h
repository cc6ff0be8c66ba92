// What the manager asks of the analysis that the data sources of one level range share, and where it gets
// analyses and data sources from.
#pragma once
#include <map>
#include <memory>
#include <string>

#include "framework/base/error.h"
#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "report/sources/level_range.h"

namespace vr {

class DSDataSourceBase;
class DSDataSourceParameters;
class RDFormattedReport;
enum class SourceKind : uint16_t;

struct AnalysisRequest {
  bool loadSavedData = false;
  bool savedDataAreStale = false;
  // Evaluates all formulas while the records are read. Otherwise some wait until a page shows them; but the
  // older file format stores the values of all, and libraries for exports with an older interface read them.
  bool direct = false;
  bool keepRecords = false;  // The records that are there stay, though the report needs other columns.
  // The data source that is to be shown. Formulas that fail for the parameter values of another one are no
  // failure then.
  const DSDataSourceBase* wanted = nullptr;
};

class DSDataSourceAnalysis : public QMObject, public RefCounted {
 public:
  virtual void SetGroupRange(LevelRange, bool coversDetails) {}
  virtual ErrorCode Analyse(const AnalysisRequest&) = 0;
  virtual ErrorCode ApplyTo(DSDataSourceBase&, const AnalysisRequest&) = 0;  // Called before each run.
  // Whether the database answers the query of the level range for this data source. It may refuse one for
  // groups. Called before Analyse.
  virtual ErrorCode CanRead(DSDataSourceBase&, bool& can) { return 0; }
  virtual ErrorCode GetResult(bool& savedDataNeedRefresh) = 0;
  virtual bool CanUseSavedData() const { return true; }  // Also true when no saved data are in use.

  // Whether a server would form the groups that it has delivered over other tables now.
  virtual bool NeedsOtherTables() const { return false; }
  // Tables have got other names, by their former ones. The records are as good as before.
  virtual void OnTablesRenamed(const std::map<std::string, std::string>&) {}

  // ---- In the directory of saved data
  virtual ErrorCode CompareWithReport(QMTSLVStream&) = 0;  // reads what SaveTSLV wrote
  // The records were read for another selection. That is the next one with which they are compared.
  virtual void ForgetSelection() {}

  std::unique_ptr<QMObject> legacySavedData;  // the reader of an imported older report's data
};

struct DataSourceFactories {
  using Source = std::unique_ptr<DSDataSourceBase>;
  ErrorCode (*createAnalysis)(RDFormattedReport&, Ref<DSDataSourceAnalysis>&);
  ErrorCode (*createSource)(RDFormattedReport&, const DSDataSourceParameters&, Source&);
  ErrorCode (*createDrillDown)(DSDataSourceBase* parent, const DSDataSourceParameters&, Source&);
  ErrorCode (*createForLoading)(SourceKind, RDFormattedReport&, Source&);  // LoadTSLV follows
  // The archive may hold no data source.
  ErrorCode (*readArchived)(QMArchive&, RDFormattedReport&, DSDataSourceAnalysis&, Source&);
};
extern const DataSourceFactories kEngineDataSources;

}  // namespace vr
