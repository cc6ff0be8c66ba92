// Mail: the finished files are attached to a message, which the system's mail program sends.
#include "platform/system/private_folder.h"
#include "plugins/destination/common/entries.h"
#include "plugins/destination/k7tmapi/mail.h"
#include "plugins/destination/k7tmapi/mail_dialog.h"

namespace vr {
namespace {

// An empty text counts as missing, and both may be null: ("", "Orders") gives "Orders", and (null,
// null) gives "".
std::string textOr(const char* text, const char* other) {
  return !isEmptyText(text) ? text : other ? other : "";
}

FormatOptions askForRecipients(CWnd* parent, const ExportFormatOutput& output, FormatOptions options) {
  const auto& given = options.as<ExportMailOptions>();
  bool hasRecipient = false;
  // Unlike ||, this goes on after the first hit, so a malformed cc or bcc throws here even if `to`
  // has an address.
  for (const char* list : {given.to, given.cc, given.bcc}) hasRecipient |= hasMailAddress(list);
  if (hasRecipient) return options;
  // The address fields start blank, since no given list held an address. The report's title stands
  // in for a missing subject.
  const std::optional<MailTexts> mail = askForMail(
      parent, {.subject = textOr(given.subject, output.title), .message = textOr(given.message, "")});
  if (!mail) throw ExportFailure(kExportCancelled);
  // Holds only pointers into `mail`, which must therefore outlive it.
  const ExportMailOptions chosen{.to = mail->to.c_str(),
                                 .cc = mail->cc.c_str(),
                                 .subject = mail->subject.c_str(),
                                 .message = mail->message.c_str(),
                                 .bcc = mail->bcc.c_str()};
  return {destinationLibrary().options, &chosen};
}

void mailFiles(const ExportFormatOutput&, const FormatOptions& options, std::span<const ExportedFile> files) {
  // Must live until sendMail returns, which waits while the mail program reads the message from
  // this folder. The exported files themselves are needed only by writeMail, which puts their
  // contents into the message.
  const PrivateFolder folder;
  const std::string message = folder / "message";
  writeMail(options.as<ExportMailOptions>(), files, message);
  sendMail(message);
}

}  // namespace

const DestinationLibrary& destinationLibrary() {
  using Mail = ExportMailOptions;
  // Without `place`, the engine learns no final path, and the files go out through mailFiles
  // alone.
  static const DestinationLibrary library{
      .nameId = textId::exportToMail,
      .options = optionsForm<Mail>({offsetof(Mail, to), offsetof(Mail, cc), offsetof(Mail, subject),
                                    offsetof(Mail, message), offsetof(Mail, bcc)}),
      .complete = askForRecipients,
      .deliver = mailFiles};
  return library;
}

}  // namespace vr
