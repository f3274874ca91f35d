/*
 * Drives the print dialogs and the print handler against a print server of its own and judges the
 * result from outside, by turning the spooled documents or written PDF files back into pixels and
 * text. The server is started once for the suite and keeps its jobs from test to test, so a test
 * that counts jobs first notes how many there are. Modal windows block the call that opens them,
 * so their answers are queued in CModalAnswers beforehand, in the order in which the windows will
 * appear. Page numbers drawn as text show which pages were printed, in which order and in which
 * job.
 */
#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/viewer/print/PrintBitmapPage.h"
#include "bitmapzor/viewer/print/PrintPageSetup.h"
#include "bitmapzor/viewer/print/PrintPreviewButton.h"
#include "bitmapzor/viewer/print/PrintSetupSheet.h"
#include "bitmapzor/viewer/print/PrinterModeDlg.h"
#include "platform/ui/UpDown.h"
#include "tests/bitmapzor/viewer/ViewerTest.h"
#include "zortools/ui/dialogs/PrintStatus.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLabel>
#include <QPainter>
#include <QProcess>
#include <QScreen>
#include <QStandardPaths>
#include <QTabWidget>

#include <map>

namespace {

/// A printer that turns the paper, and has borders on A4.
constexpr char kDriver[] = R"(*PPD-Adobe: "4.3"
*ModelName: "Office"
*NickName: "Office"
*cupsFilter2: "application/pdf application/pdf 0 -"
*OpenUI *PageSize: PickOne
*DefaultPageSize: A5
*PageSize A4: ""
*PageSize A5: ""
*CloseUI: *PageSize
*PaperDimension A4: "595 842"
*PaperDimension A5: "420 595"
*ImageableArea A4: "18 27 586 806"
*ImageableArea A5: "0 0 420 595"
*OpenUI *Duplex: PickOne
*DefaultDuplex: DuplexNoTumble
*Duplex None: ""
*Duplex DuplexNoTumble: ""
*Duplex DuplexTumble: ""
*CloseUI: *Duplex
*OpenUI *Resolution: PickOne
*DefaultResolution: 300dpi
*Resolution 300dpi: ""
*CloseUI: *Resolution
)";

/// A print server of the tests' own. Its queues are paused, so jobs stay in its spool; "shut" takes none, and only
/// "with-driver" has one.
class CPrintServer {
public:
    // Writes a complete configuration into the temporary folder, starts cupsd on it and waits for
    // its socket. If the program is not found, m_isRunning stays false and the fixture skips its
    // tests.
    CPrintServer() {
        const std::string home = m_folder.Path(), socket = home + "/socket";
        // Set ahead of the early return and of any printing call, as a later change of the address
        // would not be noticed.
        setenv("CUPS_SERVER", socket.c_str(), 1);
        const QString program = QStandardPaths::findExecutable("cupsd", {"/usr/sbin", "/usr/bin"});
        if (program.isEmpty()) return;
        // With "deny,allow" and no further rules each request is let through, so no test is asked
        // for a password.
        m_folder.Write("cupsd.conf",
                       "Listen " + socket +
                           "\nBrowsing No\n<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n");
        // FileDevice lets the queues below use a file: address as their device, which cupsd
        // otherwise refuses.
        std::string places = "FileDevice Yes\nPrintcap " + home + "/printcap\n";
        // The parentheses build a std::string first; place + ' ' alone would add a number to a
        // pointer.
        for (const char* place : {"ServerRoot", "StateDir", "CacheDir"}) places += place + (' ' + home) + '\n';
        for (const char* place : {"RequestRoot", "TempDir", "AccessLog", "ErrorLog", "PageLog"})
            places += place + (' ' + home + '/' + place) + '\n';
        // These two are folders and must exist before the start; the other names in the loop above
        // are log files. GetJobs lists RequestRoot.
        for (const char* place : {"RequestRoot", "TempDir"}) create_directory(m_folder.Path() / place);
        m_folder.Write("files.conf", places);
        m_folder.Write("mime.types", "application/pdf pdf string(0,%PDF)\napplication/octet-stream\n");
        // cupsd finds a queue's driver by name in the folder ppd below ServerRoot, so the file has
        // to be called like the queue in printers.conf.
        create_directory(m_folder.Path() / "ppd");
        m_folder.Write("ppd/with-driver.ppd", kDriver);
        m_folder.Write("printers.conf",
                       "<Printer with-driver>\nDeviceURI file:///dev/null\nState Stopped\nAccepting Yes\n</Printer>\n"
                       "<Printer paper>\nDeviceURI file:///dev/null\nState Stopped\nAccepting Yes\n</Printer>\n"
                       "<Printer shut>\nDeviceURI file:///dev/null\nState Stopped\nAccepting No\n</Printer>\n");
        // -f keeps cupsd in the foreground, so m_process is the server itself and the destructor
        // can end it. Without it the started process would leave a detached server behind.
        m_process.start(program, {"-f", "-c", (home + "/cupsd.conf").c_str(), "-s", (home + "/files.conf").c_str()});
        m_isRunning = WaitFor([&] { return std::filesystem::exists(socket); });
    }
    // Waits for the end of the process, so that cupsd no longer writes to the folder when m_folder
    // is destroyed after this body. Does nothing if the server was never started.
    ~CPrintServer() {
        m_process.terminate();
        m_process.waitForFinished();
    }

    bool IsRunning() const { return m_isRunning; }
    /// The documents, oldest first.
    QStringList GetJobs() const {
        // The spool has a control file "c..." and a document "d..." for a job. The job number in
        // the name is padded with zeros, so the order by name is the order of printing.
        QStringList jobs;
        for (const QFileInfo& file :
             QDir((m_folder.Path() / "RequestRoot").c_str()).entryInfoList({"d*"}, QDir::Files, QDir::Name))
            jobs << file.filePath();
        return jobs;
    }

private:
    // Declared before m_process and therefore destroyed after it.
    TemporaryFolder m_folder;
    QProcess m_process;
    bool m_isRunning = false;
};

// Returns just the standard output. A tool that is missing or fails gives an empty or partial
// array, which then shows as a failed comparison in the test.
QByteArray RunTool(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished();
    return process.readAllStandardOutput();
}

/// Around the pixels that have little blue.
QRect FindPicture(const QImage& page) {
    // Starts as a null rectangle, which a union ignores, so the first hit sets the place. White
    // paper has 255 of blue and stays out; a page without a picture returns the null rectangle.
    QRect found;
    for (int y = 0; y < page.height(); ++y)
        for (int x = 0; x < page.width(); ++x)
            if (qBlue(page.pixel(x, y)) < 100) found |= QRect(x, y, 1, 1);
    return found;
}

/// Five pages with their numbers.
class CBook : public CPrintGenericHandler {
public:
    int GetPageNbr() const override { return 5; }
    // Leaves the number on the page as text for pdftotext to read back. Cancelling is done by a
    // click in the status window while the page is being printed, so it needs a status; a null one
    // is passed over.
    bool Print(CDC& dc, int page, unsigned flags, CPrintStatus* status) override {
        CPrintGenericHandler::Print(dc, page, flags, status);
        dc.drawText(1000, 1000, QString::number(page));
        if (status && page == cancelAt) Click(status->GetDlgItem(IDCANCEL));
        return true;
    }

    // The page at which Cancel is clicked. Pages count from 1, so 0 stands for a run without
    // cancelling.
    int cancelAt = 0;
};

class Printing : public ViewerTest {
protected:
    // The printing library reads the server's address once.
    static void SetUpTestSuite() { server = std::make_unique<CPrintServer>(); }
    // Stops cupsd after the last test of the suite rather than when the program's static objects
    // are destroyed.
    static void TearDownTestSuite() { server.reset(); }
    void SetUp() override {
        if (!server->IsRunning() || QStandardPaths::findExecutable("pdftoppm").isEmpty())
            GTEST_SKIP() << "needs cupsd and pdftoppm";
    }

    /// From a PNG file, which counts its dots per metre.
    void OpenPhoto(int dotsPerMetre) {
        // The density has to pass through a file to be read by the viewer as with a real photo. At
        // 11811 dots a metre the 3000 x 2000 pixels are 254 x 169.33 mm, at 10000 they are 300 x
        // 200 mm.
        QImage photo = ToQImage(*MakeGradient(3000, 2000)->GetLayer(0));
        photo.setDotsPerMeterX(dotsPerMetre);
        photo.setDotsPerMeterY(dotsPerMetre);
        ASSERT_TRUE(photo.save((folder.Path() / "photo.png").c_str()));
        Open("photo.png");
    }
    // Selects an entry as a user would. setCurrentText does not emit activated, which Qt keeps for
    // the user's own choice, so it is emitted by hand. On a list that cannot be edited, a text
    // that is not in it leaves the old choice.
    static void Choose(QWidget* combo, const QString& text) {
        auto* box = qobject_cast<QComboBox*>(combo);
        box->setCurrentText(text);
        Q_EMIT box->activated(box->currentIndex());
        Settle();
    }

    static inline std::unique_ptr<CPrintServer> server;
};

TEST_F(Printing, RealSizeComesOutCentredAsPreviewed) {
    OpenPhoto(11811); // 300 an inch
    QRectF previewed; // in parts of the page
    CModalAnswers answers;
    answers.Then([&](QWidget& window) {
        auto& sheet = dynamic_cast<CGenericPrintSetupSheet&>(window);
        // For an image the sheet has the picture's page at 0 and the printer's at 1. For a book,
        // as in the later tests, the printer's page is at 0.
        sheet.SetActivePage(1);
        Choose(sheet.GetPage(1)->GetDlgItem(CPrintPageSetup::kPrinter), "PDF file");
        Choose(sheet.GetPage(1)->GetDlgItem(CPrintPageSetup::kPaper), "A4");
        sheet.SetActivePage(0);
        Click(sheet.GetPage(0)->GetDlgItem(CPrintBitmapPage::kRealSize));
        // 2000 pixels at 300 an inch are 6.667 inches, and times 25.4 that is 169.33 mm.
        EXPECT_EQ(sheet.GetPage(0)->GetText(CPrintBitmapPage::kHeight), L"169.33");
        auto* preview = sheet.findChild<CPrintPreviewButton*>();
        const QRect page = preview->GetPageRect();
        // Grabbing just the page's rectangle makes the coordinates relative to the page, so that
        // dividing by its size gives parts from 0 to 1, which compare with the printed page
        // whatever its resolution.
        const QRectF picture = FindPicture(preview->viewport()->grab(page).toImage());
        previewed = QTransform::fromScale(1. / page.width(), 1. / page.height()).mapRect(picture);
        SaveScreenshot(sheet, "print-real-size");
        Click(FindControl(&sheet, IDOK));
    });
    // Answers the question for a file name, which the PDF printer asks once the sheet has been
    // confirmed.
    answers.Then(ChooseFile("photo.pdf"));
    ASSERT_TRUE(viewer->RunCommand(ViewerCommand::kPrint));

    const QString file = (folder.Path() / "photo.pdf").c_str();
    // Without a name for its output pdftoppm writes the page to the standard output, in a format
    // that QImage recognises by its first bytes.
    const QImage page = QImage::fromData(RunTool("pdftoppm", {"-r", "254", file})); // ten pixels a millimetre
    const QRect picture = FindPicture(page);
    EXPECT_NEAR(picture.width(), 2540, 3);
    EXPECT_NEAR(picture.height(), 1693, 3);
    // The page is A4 on its side, 2970 x 2100 pixels here. Centring leaves (2970 - 2540) / 2 = 215
    // at the left and (2100 - 1693) / 2 = 203 at the top.
    EXPECT_NEAR(picture.left(), (2970 - 2540) / 2, 3);
    EXPECT_NEAR(picture.top(), (2100 - 1693) / 2, 3);
    EXPECT_NEAR(previewed.left(), picture.left() / 2970., 0.01);
    EXPECT_NEAR(previewed.bottom(), picture.bottom() / 2100., 0.01);
    // DCTDecode is the PDF filter for JPEG data; its absence shows that the picture was not
    // compressed with loss.
    EXPECT_EQ(folder.Read("photo.pdf").find("DCTDecode"), std::string::npos);
    QLabel printed;
    printed.setPixmap(QPixmap::fromImage(page.scaledToWidth(500)));
    SaveScreenshot(printed, "printed-page");
}

TEST_F(Printing, ThePreviewIsZoomedByTheWheelAndThenFollowsADrag) {
    Insert(MakeGradient(30, 20));
    CModalAnswers answers;
    answers.Then([](QWidget& sheet) {
        auto* preview = sheet.findChild<CPrintPreviewButton*>();
        QWidget* const view = preview->viewport();
        const QRect fitted = preview->GetPageRect();
        // While the whole page shows there is nothing to move, so a drag must leave it in place.
        Drag(view, {60, 60}, {40, 30});
        EXPECT_EQ(preview->GetPageRect(), fitted);

        // Each step doubles the zoom, so two give the factor 4 that is expected below. The
        // tolerance of 4 pixels allows for rounding of the fitted width.
        TurnWheel(view, 1);
        TurnWheel(view, 1);
        Settle();
        const QRect zoomed = preview->GetPageRect();
        EXPECT_NEAR(zoomed.width(), 4 * fitted.width(), 4);
        Drag(view, {60, 60}, {40, 30});
        EXPECT_EQ(preview->GetPageRect(), zoomed.translated(-20, -30));

        // Two steps back undo the factor 4. The rectangle must be exactly the fitted one, so the
        // offset left by the drag has to go as well.
        TurnWheel(view, -1);
        TurnWheel(view, -1);
        EXPECT_TRUE(WaitFor([&] { return preview->GetPageRect() == fitted; }));
        Click(FindControl(&sheet, IDCANCEL));
    });
    viewer->RunCommand(ViewerCommand::kPrint);
}

TEST_F(Printing, DotsPerCentimetreAreConvertedAndARefusalFails) {
    OpenPhoto(10000);
    CModalAnswers answers;
    answers.Then([&](QWidget& window) {
        auto& sheet = dynamic_cast<CGenericPrintSetupSheet&>(window);
        CCustomPropertyPage& page = *sheet.GetPage(0);
        Click(page.GetDlgItem(CPrintBitmapPage::kRealSize));
        EXPECT_EQ(page.GetText(CPrintBitmapPage::kWidth), L"300.00");
        EXPECT_GE(page.GetText(CPrintBitmapPage::kInformation).Find(L"Image resolution 254 dpi"), 0);
        Choose(FindControl(&sheet, sheet.kUnit), "Centimeters");
        Fill(page.GetDlgItem(CPrintBitmapPage::kHeight), "0.5"); // by way of a size that is refused
        // The height typed in centimetres sets the width by the picture's ratio of 3000 to 2000:
        // 0.5 gives 0.75, and 10 gives 15.
        EXPECT_EQ(page.GetText(CPrintBitmapPage::kWidth), L"0.75");
        Fill(page.GetDlgItem(CPrintBitmapPage::kHeight), "10");
        EXPECT_EQ(page.GetText(CPrintBitmapPage::kWidth), L"15.00");
        sheet.SetActivePage(1);
        Choose(sheet.GetPage(1)->GetDlgItem(CPrintPageSetup::kPrinter), "shut");
        Fill(sheet.GetPage(1)->GetDlgItem(CPrintPageSetup::kLeftMargin), "16");
        Click(FindControl(&sheet, sheet.kShowClipped));
        SaveScreenshot(sheet, "print-clipped");
        Click(FindControl(&sheet, IDOK));
    });
    // Confirms the message about the refusal. The command must then count as failed and not as
    // cancelled.
    answers.Press(IDOK);
    EXPECT_FALSE(viewer->RunCommand(ViewerCommand::kPrint));
    EXPECT_EQ(viewer->GetRunCommandResult(), COMMAND_FAILED);
    EXPECT_TRUE(answers.GetMessages().join("").contains("not accepting"))
        << answers.GetMessages().join("").toStdString();
}

TEST_F(Printing, TwoSidesByHandAreTwoJobsAndCancelSendsNothing) {
    // The queues never print, so jobs of earlier tests are still in the spool; mid(earlier) below
    // leaves them out.
    const auto earlier = server->GetJobs().size();
    CBook book;
    book.Init(PRINT_MULTI_PAGE);
    book.SetPrinterName(L"paper");
    ASSERT_EQ(book.GetPrinterName(), L"paper");
    book.EnableTwoSide(true);
    // Cancels at the first page and at 5, the last page of the first pass of 1, 3, 5. In the
    // second case the whole pass has been drawn, and still no job may be sent, which the exact
    // list of jobs below confirms.
    for (const int page : {1, 5}) {
        book.cancelAt = page;
        EXPECT_EQ(book.DoPrint(viewer.get(), false), PRINT_ABORTED);
    }
    book.cancelAt = 0;
    CModalAnswers answers;
    // Answers the pause between the two passes, in which the user turns the paper over.
    answers.Press(IDOK);
    ASSERT_EQ(book.DoPrint(viewer.get(), false), PRINT_DONE);
    std::vector<std::string> jobs;
    // pdftotext puts line and page breaks between the numbers; simplified() turns them into single
    // spaces.
    for (const QString& job : server->GetJobs().mid(earlier))
        jobs.push_back(RunTool("pdftotext", {job, "-"}).simplified().toStdString());
    EXPECT_EQ(jobs, (std::vector<std::string>{"1 3 5", "2 4"}));
    EXPECT_TRUE(viewer->isEnabled());

    book.SetPrinterName(L"PDF file");
    // /dev/full can be opened, but each write to it fails as on a full disk, so the error appears
    // only while the document is written.
    book.SetOutputFile(L"/dev/full");
    EXPECT_EQ(book.DoPrint(nullptr, true), PRINT_FAILED);
    book.SetOutputFile(folder.File("odd.pdf"));
    // The second pass asks for a file of its own after the pause, so two answers are needed. The
    // check of odd.pdf shows that this pass did not overwrite the first.
    answers.Press(IDOK).Then(ChooseFile("even.pdf"));
    ASSERT_EQ(book.DoPrint(viewer.get(), false), PRINT_DONE);
    EXPECT_EQ(RunTool("pdftotext", {(folder.Path() / "odd.pdf").c_str(), "-"}).simplified(), "1 3 5");
}

TEST_F(Printing, ThePdfPrinterMakesItsCopiesAndIsRememberedInAnotherLanguage) {
    CModalAnswers answers;
    {
        // The French names hold inside this block. The second book below has to find the same
        // printer although its entry was chosen as "Fichier PDF".
        const CLook french(TextLanguage::French, 9);
        CBook book;
        CGenericPrintSetupSheet sheet(0, &book, viewer.get());
        answers.Then([&](QWidget&) {
            Choose(sheet.GetPage(0)->GetDlgItem(CPrintPageSetup::kPrinter), "Fichier PDF");
            Fill(sheet.GetPage(0)->GetDlgItem(CPrintPageSetup::kCopies), "2");
            // Opens the properties as a window inside this answer. The next answer in the queue
            // serves it, and this click returns once it is closed.
            Click(sheet.GetPage(0)->GetDlgItem(CPrintPageSetup::kProperties));
            Click(FindControl(&sheet, IDOK));
        });
        answers.Then([](QWidget& properties) {
            Choose(FindControl(&properties, CPrinterModeDlg::kResolution), "300");
            Click(FindControl(&properties, IDOK));
        });
        ASSERT_EQ(sheet.DoModal(), IDOK);
        book.SetOutputFile(folder.File("book.pdf"));
        ASSERT_EQ(sheet.DoPrint(true), PRINT_DONE);
    }
    // The two copies are in the file itself, and in sets: pages 1 to 5 and then 1 to 5 again, not
    // 1 1 2 2.
    EXPECT_EQ(RunTool("pdftotext", {(folder.Path() / "book.pdf").c_str(), "-"}).simplified(), "1 2 3 4 5 1 2 3 4 5");

    CBook book;
    answers.Press(IDCANCEL);
    // Opening the sheet is enough to load the remembered settings, so it is cancelled at once.
    // Printer and resolution come back, while the number of copies starts at 1 again.
    CGenericPrintSetupSheet(0, &book, nullptr).DoModal();
    EXPECT_TRUE(book.GetPrinterHandle()->WritesFile());
    EXPECT_EQ(book.GetPrinterResolution(UNIT_INCH).cx, 300);
    EXPECT_EQ(book.GetCopies(), 1);
}

TEST_F(Printing, ADriverGivesItsPapersAndBordersAndTurnsThePaperItself) {
    const auto earlier = server->GetJobs().size();
    CBook book;
    book.Init(PRINT_MULTI_PAGE);
    book.SetPrinterName(L"with-driver");
    CStringArray names;
    CArray<uint16_t> ids;
    int current;
    ASSERT_EQ(book.GetPaperForms(names, ids, current), 2);
    // The driver's own defaults are taken, here A5 and 300 dpi. With two papers, 1 - current
    // further down is the index of the other one, A4.
    EXPECT_EQ(names[size_t(current)], L"A5");
    EXPECT_EQ(book.GetPrinterResolution(UNIT_INCH).cx, 300);
    book.SetFormID(ids[size_t(1 - current)], true);
    // The driver gives the printable area in points from the lower left corner, "18 27 586 806" on
    // paper of 595 x 842. The borders are 18 at the left, 27 at the bottom, 595 - 586 = 9 at the
    // right and 842 - 806 = 36 at the top, with 72 points to the inch.
    const CFRect borders = book.GetPrintableMargins(UNIT_INCH);
    EXPECT_NEAR(borders.left, 18 / 72., 0.01);
    EXPECT_NEAR(borders.top, 36 / 72., 0.01);
    EXPECT_NEAR(borders.right, 9 / 72., 0.01);
    EXPECT_NEAR(borders.bottom, 27 / 72., 0.01);

    // With the driver's two-sided mode selected the printer turns the paper, so a single job with
    // the pages in plain order is expected instead of two passes.
    ASSERT_TRUE(book.DriverSupportTwoSidedMode() && book.DriverSelectTwoSidedMode());
    book.EnableTwoSide(true);
    ASSERT_EQ(book.DoPrint(viewer.get(), true), PRINT_DONE);
    const QStringList jobs = server->GetJobs().mid(earlier);
    ASSERT_EQ(jobs.size(), 1);
    EXPECT_EQ(RunTool("pdftotext", {jobs[0], "-"}).simplified(), "1 2 3 4 5");
}

TEST_F(Printing, TransparentBordersAreCutAndHolesComeOutWhite) {
    QImage picture(100, 100, QImage::Format_ARGB32);
    picture.fill(0);
    QPainter painter(&picture);
    // Source mode replaces pixels along with their alpha. The default mode would blend the
    // transparent rectangle over the red and leave no hole.
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.fillRect(10, 20, 60, 30, Qt::red);
    painter.fillRect(30, 30, 20, 10, QColor(0, 0, 0, 0));
    painter.end();
    auto image = std::make_unique<CLayerBitmap>();
    image->AddLayer(FromQImage(picture));
    Insert(std::move(image));
    viewer->ShowAlphaChannel(true);
    CModalAnswers answers;
    answers.Then([&](QWidget& window) {
        auto& sheet = dynamic_cast<CGenericPrintSetupSheet&>(window);
        // The transparent border is cut off: of 100 x 100 pixels the 60 x 30 of the red block
        // remain. The hole starts 20 from its left and 10 from its top and is 20 x 10, so it lies
        // exactly in the centre.
        EXPECT_EQ(sheet.GetPage(0)->GetText(CPrintBitmapPage::kInformation).Find(L"Image 60 x 30\n"), 0);
        auto* preview = sheet.findChild<CPrintPreviewButton*>();
        const QImage page = preview->viewport()->grab(preview->GetPageRect()).toImage();
        EXPECT_EQ(page.pixelColor(page.rect().center()), QColor(Qt::white));
        // The hole covers the middle third of the block's width, so a sixth from the left is
        // inside the red part before it.
        EXPECT_EQ(page.pixelColor(page.width() / 6, page.height() / 2), QColor(Qt::red));

        // The zoom has to stop at 8, and after four clicks the page's centre must still be near
        // that of the view.
        for (int click = 0; click < 4; ++click) Click(FindControl(&sheet, sheet.kZoomIn));
        EXPECT_EQ(preview->GetZoom(), 8);
        EXPECT_LT((preview->GetPageRect().center() - preview->viewport()->rect().center()).manhattanLength(), 100);
        Click(FindControl(&sheet, IDCANCEL));
    });
    viewer->RunCommand(ViewerCommand::kPrint);
}

TEST_F(Printing, ThePrinterPageClampsRangesStepsThroughPassesAndRemembers) {
    CModalAnswers answers;
    {
        CBook book;
        CGenericPrintSetupSheet sheet(PRINT_MULTI_PAGE, &book, viewer.get());
        answers.Then([&](QWidget&) {
            CCustomPropertyPage& page = *sheet.GetPage(0);
            Click(page.GetDlgItem(CPrintPageSetup::kTwoSided));
            std::vector<int> order;
            for (int step = 0; step < 5; ++step) {
                Q_EMIT FindControl<CUpDown>(&sheet, sheet.kPageSpin)->Stepped(1);
                order.push_back(book.GetPreviewPageNbr());
            }
            // Two-sided printing by hand goes 1, 3, 5, 2, 4. From page 1 the five steps lead to 3,
            // 5, 2, 4, and the last stays at 4 as there is no page after it.
            EXPECT_EQ(order, (std::vector{3, 5, 2, 4, 4}));

            Click(page.GetDlgItem(CPrintPageSetup::kPageRange));
            const struct {
                unsigned edit;
                const char* typed;
                int first, last;
            } cases[] = {{CPrintPageSetup::kFromPage, "9", 5, 5},
                         {CPrintPageSetup::kToPage, "3", 3, 3},
                         {CPrintPageSetup::kFromPage, "0", 1, 3},
                         {CPrintPageSetup::kToPage, "8", 1, 5}};
            // The cases build on one another, starting from 1 to 5. "9" is cut to the last page, 5
            // to 5; an end of 3 pulls the start down with it; "0" becomes page 1; and "8" is cut
            // to 5.
            for (const auto& c : cases) {
                Fill(page.GetDlgItem(c.edit), c.typed);
                int first, last;
                book.GetPrintedPageRange(first, last);
                EXPECT_EQ(std::pair(first, last), std::pair(c.first, c.last)) << c.typed;
            }
            sheet.SetCurrentUnit(UNIT_CENTIMETER);
            Fill(page.GetDlgItem(CPrintPageSetup::kLeftMargin), "2.5");
            Click(page.GetDlgItem(CPrintPageSetup::kMirrorMargins));
            Click(FindControl(&sheet, IDOK));
        });
        ASSERT_EQ(sheet.DoModal(), IDOK);
        // Puts a record of just five bytes among the saved settings. Loading must cope with its
        // length and still return the margins.
        book.GetCustomData().SetBinary("DEVM"_4cc, "short", 5);
        book.SaveToPrefs();
    }
    CBook book;
    answers.Press(IDCANCEL);
    CGenericPrintSetupSheet(PRINT_MULTI_PAGE | PRINT_NO_PREVIEW, &book, nullptr).DoModal();
    EXPECT_FLOAT_EQ(book.GetMargins(UNIT_MILLIMETER, 1).left, 25);
    // The margin of 2.5 cm is at the left on page 1, and mirroring moves it to the right on page
    // 2.
    EXPECT_FLOAT_EQ(book.GetMargins(UNIT_MILLIMETER, 2).right, 25);
}

TEST_F(Printing, EachButtonHasAKeyOfItsOwn) {
    Insert(MakeGradient(300, 400));
    for (const TextLanguage language : {TextLanguage::English, TextLanguage::French}) {
        const CLook look(language, 9);
        Settle(); // the viewer is told of the language
        const QString printKey = language == TextLanguage::French ? "Alt+I" : "Alt+P";
        CModalAnswers answers;
        answers.Then([printKey](QWidget& sheet) {
            auto* tabs = sheet.findChild<QTabWidget*>();
            // Checks tab by tab with a new map each time, since buttons on a hidden tab do not
            // compete for a key. The same key may therefore occur on two tabs.
            for (int tab = 0; tab < tabs->count(); ++tab) {
                tabs->setCurrentIndex(tab);
                std::map<QString, QString> texts;
                for (const auto* button : sheet.findChildren<QAbstractButton*>())
                    if (const QString key = QKeySequence::mnemonic(button->text()).toString();
                        button->isVisible() && !key.isEmpty()) {
                        // emplace fails if the key is already taken; the message then names both
                        // buttons.
                        EXPECT_TRUE(texts.emplace(key, button->text()).second)
                            << texts[key].toStdString() << " / " << button->text().toStdString();
                    }
                EXPECT_TRUE(texts.contains(printKey));
            }
            static_cast<QDialog&>(sheet).reject();
        });
        viewer->RunCommand(ViewerCommand::kPrint);
    }
}

TEST_F(Printing, TheWindowsFitTheirTexts) {
    Insert(MakeGradient(300, 400));
    CheckModalDialog("print-image", [&] { viewer->RunCommand(ViewerCommand::kPrint); });
    CBook book;
    CheckModalDialog("print-book", [&] { CGenericPrintSetupSheet(PRINT_MULTI_PAGE, &book, nullptr).DoModal(); });
    CheckModalDialog("print-properties", [&] { book.DisplayPrinterSetting(nullptr); });

    const int screen = viewer->screen()->availableSize().width();
    // The font grows with the screen, 12 at a width of 800 and 24 at 1600, so the sheet is under
    // the same pressure on whatever screen the test runs. It must still not become wider than the
    // screen.
    const CLook large(TextLanguage::French, 12 * screen / 800);
    CModalAnswers answers;
    answers.Then([&](QWidget& sheet) {
        EXPECT_LE(sheet.width(), screen);
        PressKey(Qt::Key_Escape);
    });
    viewer->RunCommand(ViewerCommand::kPrint);
}

}
