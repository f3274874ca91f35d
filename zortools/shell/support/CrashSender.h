#pragma once

#include "zortools/shell/crash/CrashReport.h"

/// Offers a written report to the user and mails it. Its zip is kept: no mail program tells whether a message left.
class CCrashSender {
public:
    explicit CCrashSender(CCrashReport report) : m_report(std::move(report)) {}

    /// True when the mail program took the report. When it did not, the user's words are put into the zip, and a notice
    /// tells where that lies.
    bool GenerateErrorReport() { return Offer(false); }
    /// The mail also names product and files, and a report that is not taken can be saved elsewhere.
    bool GenerateFilesErrorReport() { return Offer(true); }

    int MailReport(const CString& from, const CString& body) const;
    /// Asks for a place and moves the zip there; 0 after a cancel or a failure, which leave both places as they were.
    int SaveReport();

private:
    bool Offer(bool isFileReport);
    CString MakeBody(const CString& description, bool isFileReport) const;
    void KeepInZip(const CString& text) const;
    CString GetRecipient() const;
    /// For the user, also where no address is set.
    CString GetRecipientName() const;

    CCrashReport m_report;
};
