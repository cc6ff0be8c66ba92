/*
 * Finds out which cube definition to use, reads it and logs on to its database, with dialogs only
 * where prompting is allowed. The definition and the caller's credentials make the log-on, and
 * what that log-on ends up with goes back into the credentials.
 */
#include "plugins/olap/common/cube/log_on.h"

#include <filesystem>

#include "framework/base/text.h"
#include "platform/window/application.h"
#include "platform/window/file_dialog.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/log_on_dialog.h"

namespace vr::cube {

using cells::Failure;

static std::string askForDefinition(bool mayPrompt) {
  if (!mayPrompt || !hasDisplay()) throw Failure(DriverCode::FileNotFound, cubeText::noDefinition, {""});
  CFileDialog files(/*open=*/true, "cube", "", OFN_FILEMUSTEXIST, resourceText(cubeText::fileFilter));
  if (files.DoModal() != IDOK) throw Failure(DriverCode::UserCancelled, "");
  return files.GetPathName();
}

Database openOrAsk(std::string& path, Credentials& credentials, bool mayPrompt) {
  // If the choice of a file fails or is cancelled, the exception comes before the assignment, so
  // the caller's path stays as it was.
  path = std::filesystem::absolute(path.empty() ? askForDefinition(mayPrompt) : path);
  Definition definition = loadDefinition(path);
  sql::LogOn logOn = logOnOf(definition, credentials);
  // Copied before the log-on, since the dialog may change the server in `logOn`.
  const std::string ownServer = logOn.server;
  std::shared_ptr<sql::Session> session = mayPrompt
                                              ? sql::logOnOrAsk(logOn, /*suggestedServer=*/"")
                                              : std::make_shared<sql::Session>(sql::resolveDataSource(logOn));
  // The next log-on goes to the definition's own server, and must not take another one's password there.
  credentials = {logOn.user, equalInAnyCase(logOn.server, ownServer) ? logOn.password : ""};
  return {std::move(definition), std::move(session)};
}

}  // namespace vr::cube
