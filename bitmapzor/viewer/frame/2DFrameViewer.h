#pragma once

#include "bitmapzor/commands/docframe/DocumentFrameWnd.h"
#include "bitmapzor/image/pixels/Bitmap.h"
#include "bitmapzor/viewer/editing/BitmapCommand.h"
#include "zortools/foundation/filetypes/FileExt.h"

#include <QTimer>
#include <chrono>

class C2DIo;
class C2DView;
class C2DViewerStatusBar;
class CVideoWindow;
class NTBitmap;

/// The low 16 bits are remembered.
enum Settings2DFrame : unsigned {
    SETTINGS_AUTO_FIT = 0x1,
    SETTINGS_LARGE_BUTTONS = 0x2,
    SETTINGS_ZOOM_LOCKED = 0x4,
    SETTINGS_FIT_ENLARGES = 0x200,
    SETTINGS_SHOW_ALPHA = 0x400,
    SETTINGS_SIZING = 0x20000,         ///< the frame is being given another size
    SETTINGS_FIT_IN_FORCE = 0x40000,   ///< until the user zooms or scrolls
    SETTINGS_NO_SHIFT_ZOOM = 0x80000,  ///< Shift does not bring the zoom tool
    SETTINGS_READY_PREVIEW = 0x100000, ///< see `SetPreviewNTBitmap`
};

/// Mode bits beside `DocumentFrameMode`, to be set before `Create`.
enum ImageViewerMode : unsigned { VIEWER_NO_TOOLBARS = 0x200, VIEWER_NO_STATUS_BAR = 0x400 };

/// The image viewer. It shows one layer of one of its open files, or a command's preview of that, and plays animations
/// and movies. Construct it, call `Create`, `OpenFile` and `show`.
class C2DFrameViewer : public CDocumentFrameWnd {
    Q_OBJECT

public:
    /// In place of a layer or frame.
    static constexpr unsigned kUnchanged = ~0u;
    /// The kinds of files that it opens.
    static constexpr unsigned kFileKinds = FILE_IMAGE | FILE_ANIMATION | FILE_VIDEO;
    /// For `PostDifferMessage`.
    static constexpr unsigned kEndOfVideoMessage = 1001;

    explicit C2DFrameViewer(QWidget* parent = nullptr);
    ~C2DFrameViewer() override;

    // Settings: those that a new viewer starts with, and this one's

    static unsigned GetDefaultSettings();
    static void ModifyDefaultSettings(unsigned settings);
    static void ModifyDefaultSettings(Settings2DFrame bits, bool on);
    bool IsSettingsFlagSet(unsigned bits) const { return (m_settings & bits) == bits; }
    void SetSettingsFlag(unsigned bits, bool on);

    // The image

    CLayerBitmap* GetCurrentBitmap() const { return m_image.get(); }
    unsigned GetCurrentLayer() const { return m_layer; }
    Bitmap* GetCurrentLayerBitmap() const;
    /// Which frame of its file it is, and of how many; both 0 without an image.
    unsigned GetCurrentFrame() const;
    unsigned GetCurrentFrameNbr() const;
    int GetLayers(CUIntArray& layers, ActiveLayerMode mode) const;
    /// Takes the image over, unless it is the current one or null, and shows it. It stands for the same frame of the
    /// same file as the image before it.
    void SetCurrentBitmap(CLayerBitmap* image, unsigned layer);
    /// Shows one of the open files; another frame than the image's starts playback there. A move within a file can be
    /// undone. What cannot be read leaves the image as it was; an empty path leaves none.
    bool LoadCurrentBitmap(CString path, unsigned layer, unsigned frame);
    /// After its pixels have changed.
    void InvalidateCurrentBitmap() { SetCurrentBitmap(m_image.get(), kUnchanged); }
    CommandResult AskForSave(bool saveAs, bool withoutCancel) override;

    /// Shown, and shared, in place of the layer; null ends that.
    void SetPreviewBitmap(const Bitmap* image);
    /// The same for a picture that is ready to draw, which is borrowed unless it is `owned`.
    void SetPreviewNTBitmap(NTBitmap* picture, bool owned);

    bool CanShowAlphaChannel() const;
    bool IsAlphaChannelShown() const;
    void ShowAlphaChannel(bool on);

    // Zoom (ViewerZoom.cpp)

    C2DView* GetView() const;
    void AutoZoom(bool enlarge);
    /// To the nearest usual zoom, with the point under the pointer; in the middle while that is not over the view.
    void ZoomAndCenter(float zoom, const CPoint& docPoint);
    void ZoomOnRect(const CRect& docRect);
    void SaveZoom() const;
    void RestoreZoom();
    void RedrawZoomFactor();
    /// Draws roughly, until nothing has asked for it for half a second.
    void SetFastDrawMode();
    void CancelFastDrawMode();
    bool IsFastDrawMode() const { return m_fastDrawTimer.isActive(); }

    // Playback (ViewerPlayback.cpp)

    virtual bool CanPlayVideo() const;
    bool IsPlayingVideo() const { return m_video || m_isAnimating; }
    /// From the image's frame on. False for what cannot be played, as Flash files cannot.
    bool OpenVideo(CLayerBitmap* image);
    /// False when `OnCloseVideo` refuses.
    bool CloseVideo(bool force = false);
    /// Lays a movie over the whole view.
    void AdjustVideoSize();

    // Menus and bars (ViewerBars.cpp)

    /// Null with `VIEWER_NO_STATUS_BAR`.
    C2DViewerStatusBar* GetStatusBar() const { return m_statusBar; }
    _COMMANDMGR_ACTIVE_MODE IsActiveCommand(CZorCommand* command, uint32_t module, uint32_t group) override;
    CCommandMenu* GetCommandMenu(CZorCommand* command) override;
    CCustomToolbar* GetCommandToolbar(CZorCommand* command) override;
    bool UpdateState(CZorCommand* command) override;
    void GetIdleMessage(CString& text) const override;
    void UpdateStatusBar(HelpInfo kind) override;

    // It is never disabled for another window's sake.
    void BeginModalState() override {}
    void EndModalState() override {}

protected:
    virtual void OnOpenVideo(CLayerBitmap* /*image*/) {}
    /// False keeps it playing.
    virtual bool OnCloseVideo() { return true; }
    virtual C2DViewerStatusBar* CreateStatusBar() const;
    virtual void OnCurrentLayerChanged(CLayerBitmap* image, unsigned layer);

    /// Makes the view's picture again, of the preview or else of the layer.
    void InvalidateNTBitmap();
    CSize GetViewerSize() const;

    bool OnCreate() override;
    void OnDestroy() override;
    void OnFirstDisplay() override;
    void AddCommands() override;
    bool RestoreLastCommand() override { return true; }
    bool InitMenu(CCustomMenu* menu) override;
    bool InitToolbars(QToolBar* before) override;
    void OnDropFiles(CStringArray& files) override;
    void OnRegisterMsg(unsigned code, intptr_t parameter) override;
    CDocumentFileList* CreateDocumentList() override;
    bool LoadCurrentFile(const CFileNameSpec& file) override { return LoadCurrentBitmap(file.GetFileName(), 0, 0); }
    bool OnSetEmptyFile() override;
    void OnBeforeChangingFile() override { CloseVideo(); }
    void OnSetCurrentFilePath(const CFileNameSpec& file) override;
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    static constexpr wchar_t kSection[] = L"2DViewer";
    using Clock = std::chrono::steady_clock;

    void ReplaceImage(CLayerBitmap* image, unsigned layer);
    void ShowLayer(unsigned layer);
    bool OpenMovie(unsigned frame);
    bool GoToFrame(unsigned frame);
    CLayerBitmap* ReadFrame(unsigned frame);
    void ScheduleNextFrame(Clock::time_point shownAt);
    void ShowNextFrame();

    std::vector<std::unique_ptr<CBitmapCommand>> m_ownCommands;
    C2DViewerStatusBar* m_statusBar = nullptr;
    CCustomToolbar *m_fileToolbar = nullptr, *m_editToolbar = nullptr, *m_viewToolbar = nullptr;
    unsigned m_settings = GetDefaultSettings();

    std::unique_ptr<CLayerBitmap> m_image;
    unsigned m_layer = 0;
    CRef<const Bitmap> m_preview;
    QTimer m_fastDrawTimer;

    CVideoWindow* m_video = nullptr;
    bool m_isAnimating = false;
    std::unique_ptr<C2DIo> m_frameReader; // keeps an animation decoded while it plays
    QTimer m_animationTimer;
    Clock::time_point m_nextFrameTime;
};
