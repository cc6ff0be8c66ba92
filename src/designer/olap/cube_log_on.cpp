/*
 * Opens OLAP databases through the component, lists their cubes in a combo box and enters a chosen
 * cube in a report. These are separate steps that hand on the same texts and connection: logging
 * on settles how the database is reached, the caller takes the cube's name from the filled list,
 * and AddCubeFromTexts makes a cube of the report from the result. Failures come back as error
 * codes, and showing them is left to the caller.
 */
#include "designer/olap/cube_log_on.h"

#include "designer/olap/database_type_dialog.h"
#include "framework/app/message.h"
#include "olap/cubes/component_error.h"
#include "olap/cubes/database_manager.h"
#include "platform/com/bstr.h"
#include "platform/window/controls.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// Answers an empty text for what cannot be listed.
std::string nameOfCube(IOlapCubes& cubes, int32_t index) {
  ComPtr<IUnknown> item;
  Bstr name;
  if (failed(cubes.GetItem(index, item.out()))) return {};
  const ComPtr<IOlapCube> cube = item.as<IOlapCube>();
  return cube && succeeded(cube->GetName(name.out())) ? name.text() : std::string();
}

}  // namespace

ErrorCode LogOnToOLAPDatabase(CWnd* parent, OlapLogOnMode mode, OlapCubeTexts& texts,
                              ComPtr<IOlapConnection>& connection) {
  connection = nullptr;
  // All work is done on this copy, and `texts` is written only once nothing can fail any more. In
  // Ask mode the copy starts empty, so no old name or connection string reaches the component.
  OlapCubeTexts database = mode == OlapLogOnMode::Stored ? texts : OlapCubeTexts();
  ComPtr<IOlapDatabaseTypes> types;
  if (auto e = OLAPDatabaseManager::GetDatabaseTypes(types)) return e;
  if (mode == OlapLogOnMode::Stored && database.databaseType.empty()) {
    database.driverPath = kOlapManagerLibrary;
    database.databaseType = database.databaseName = resourceText(textId::olapCube);
  } else {
    const std::optional<OlapDatabaseType> type = askForOlapDatabaseType(parent, *types);
    if (!type) return QMSetError(error::userCancelled);
    database.driverPath = type->library;
    database.databaseType = type->displayText;
  }

  const CWaitCursor wait;
  OLAPDatabaseManager::Opened opened;
  // Two backslashes stand between the library and the type of database.
  if (auto e =
          OLAPDatabaseManager::Connect({.databaseName = database.databaseName,
                                        .driverPath = database.driverPath + "\\\\" + database.databaseType,
                                        .connectionString = database.connectionString},
                                       opened))
    return e;
  // The open connection is asked for the name, since the one sent to Connect is empty in Ask mode.
  Bstr name;
  if (const HRESULT h = opened.connection->GetName(name.out()); failed(h))
    return setComponentError(error::olapDatabaseNamesFailed, h);
  texts.databaseType = database.databaseType;
  texts.driverPath = database.driverPath;
  texts.databaseName = name.text();
  texts.userName.clear();  // The connection string has the user who has just logged on.
  // If Connect hands back no string, the one that was sent is kept.
  texts.connectionString =
      opened.connectionString.empty() ? database.connectionString : opened.connectionString;
  connection = std::move(opened.connection);
  return 0;
}

ErrorCode FillCubeComboBox(CComboBox& list, IOlapConnection* connection, const std::string& cubeToSelect) {
  list.ResetContent();
  if (connection) {
    ComPtr<IOlapCubes> cubes;
    int16_t count = 0;
    HRESULT h = connection->GetCubes(cubes.out());
    if (succeeded(h)) h = cubes->GetCount(&count);
    if (failed(h)) return setComponentError(error::cubeListFailed, h);
    for (int16_t i = 0; i < count; ++i)
      if (const std::string name = nameOfCube(*cubes, i); !name.empty()) list.AddString(name);
    // Cubes without a readable name were skipped, so the list can be empty although count was not
    // 0.
    if (list.GetCount() == 0) return QMSetError(error::cubeListFailed);
  } else if (!cubeToSelect.empty()) {
    list.AddString(cubeToSelect);
  }
  const int exact = list.FindStringExact(-1, cubeToSelect);
  // An exact match wins over a mere beginning: for "Sales", the row "Sales" is taken even if
  // "Sales 2" stands above it. If neither is found, FindString answers -1, which leaves nothing
  // selected.
  list.SetCurSel(cubeToSelect.empty() ? 0 : exact >= 0 ? exact : list.FindString(-1, cubeToSelect));
  return 0;
}

RDOlapCubeInfo* AddCubeFromTexts(RDReportDefinition& report, const OlapCubeTexts& texts,
                                 ComPtr<IOlapConnection> connection) {
  // userName is not looked at: texts with nothing but a user name count as empty too.
  if (texts.databaseType.empty() && texts.driverPath.empty() && texts.databaseName.empty() &&
      texts.cubeName.empty() && texts.connectionString.empty())
    return nullptr;
  return &report.GetCubeManager().AddCube(RDOlapCubeInfo(texts, std::move(connection)));
}

}  // namespace vr
