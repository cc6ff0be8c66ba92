// "Convert Database Driver": the user may ask that a report's tables get another driver.
#pragma once

namespace vr {

class CWnd;
class DBOpenedDatabase;

// Answers whether the user has confirmed. The tables are converted when the report next reads its data.
bool RunConvertDatabaseDriverDialog(CWnd* parent, DBOpenedDatabase&);

}  // namespace vr
