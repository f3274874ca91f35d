#pragma once

#include "platform/core/Array.h"

/// Whether the desktop has a mail program.
bool CanSendMail();

/// Opens a message in the user's mail program; not 0 when that has taken it, which does not say that it will be sent.
/// The sender and the attachments are also named in the body, since mail programs take no sender and may ignore
/// attachments. The arrays may be null. Unless `silent`, the user is told of a failure.
int SendMail(const CString& body, const CString& subject, const CString& from, const CStringArray* to,
             const CStringArray* attachments, bool silent);
