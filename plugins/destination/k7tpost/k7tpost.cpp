// A folder on a mail server: the finished files are attached to one message there, which nobody sends. It is
// named after the first file, or is a document with the report's title and comments.
#include "model/enums.h"
#include "platform/system/private_folder.h"
#include "plugins/destination/common/entries.h"
#include "plugins/destination/common/message/message.h"
#include "plugins/destination/k7tpost/mail_folder.h"
#include "plugins/destination/k7tpost/posting_dialog.h"

namespace vr {
namespace {

constexpr uint32_t kExportToFolder = 50529;  // a text in res/strings

std::string textOf(const char* text) {
  return text ? text : "";
}

FormatOptions askForPlace(CWnd* parent, const ExportFormatOutput&, FormatOptions options) {
  const auto& given = options.as<ExportPostingOptions>();
  // A wrong profile fails here, and not only when all files are written.
  if (!isEmptyText(given.profile)) static_cast<void>(readProfile(given.profile));
  if (!isEmptyText(given.profile) && !isEmptyText(given.password) && !isEmptyText(given.folderPath))
    return options;
  const std::optional<PostingPlace> place =
      askForPostingPlace(parent, {.profile = textOf(given.profile),
                                  .password = textOf(given.password),
                                  .folder = textOf(given.folderPath),
                                  .isDocument = given.destinationType == vrExchangePostDocMessage});
  if (!place) throw ExportFailure(kExportCancelled);
  const ExportPostingOptions chosen{
      .profile = place->profile.c_str(),
      .password = place->password.c_str(),
      .destinationType = uint16_t(place->isDocument ? vrExchangePostDocMessage : vrExhangeFolderType),
      .folderPath = place->folder.c_str()};
  return {destinationLibrary().options, &chosen};
}

// Nobody sends the message, so it gets here what a mail program would add.
void sign(GMimeMessage* message, const MailAccount& account) {
  const std::string address =
      account.user.find('@') == std::string::npos ? account.user + "@" + account.host : account.user;
  g_mime_message_add_mailbox(message, GMIME_ADDRESS_TYPE_FROM, nullptr, address.c_str());
  GDateTime* const now = g_date_time_new_now_local();
  g_mime_message_set_date(message, now);
  g_date_time_unref(now);
}

void postFiles(const ExportFormatOutput& output, const FormatOptions& options,
               std::span<const ExportedFile> files) {
  if (files.empty()) return;
  const auto& given = options.as<ExportPostingOptions>();
  const MailAccount account = readProfile(given.profile);
  const bool isDocument = given.destinationType == vrExchangePostDocMessage;
  const Owned<GMimeMessage> message =
      makeMessage(isDocument && !isEmptyText(output.title) ? output.title : files[0].name,
                  isDocument ? textOf(output.comments).c_str() : nullptr, files);
  sign(message.get(), account);

  const PrivateFolder folder;
  const std::string path = folder / "message";
  writeMessage(message.get(), path, GMIME_NEWLINE_FORMAT_DOS);
  postMessage(account, given.password, given.folderPath, path);
}

}  // namespace

const DestinationLibrary& destinationLibrary() {
  using Posting = ExportPostingOptions;
  static const DestinationLibrary library{
      .nameId = kExportToFolder,
      .options = optionsForm<Posting>(
          {offsetof(Posting, profile), offsetof(Posting, password), offsetof(Posting, folderPath)}),
      .complete = askForPlace,
      .deliver = postFiles};
  return library;
}

}  // namespace vr
