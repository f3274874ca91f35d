#pragma once

#include "engine/window/optimizer/ModelLevels.h"

#include <QWidget>

class CNumberField;
class CShareSlider;
class QBoxLayout;
class QLabel;
class QProgressBar;
class QPushButton;
class QStackedLayout;

/// The bar below the view. One place offers what comes next: the button that computes, its progress, or the slider.
/// Below that stand the level's numbers, which can be typed over.
class CLevelPanel : public QWidget {
    Q_OBJECT
public:
    enum Control : unsigned { kCompute = 200, kMessage, kStop, kSlider, kShare, kFaces, kPoints, kLowest };

    /// The size leaves room for its digits.
    explicit CLevelPanel(const CModelSize& largest);

    /// What the levels are a part of.
    void SetModelSize(const CModelSize& size);
    void OfferCompute(const CString& message);
    /// From 0 to 1.
    void ShowProgress(double done);
    void OfferLevels(const CLevel& level);
    /// What has come of the level that was asked for: there may be none so light, or so heavy.
    void ShowLevel(double share, const CModelSize& size, bool isLowest);
    /// Takes a number that is still being typed.
    void Commit();

Q_SIGNALS:
    void ComputeAsked();
    void StopAsked();
    void LevelAsked(const CLevel& level);

private:
    QWidget* MakeComputePage();
    QWidget* MakeProgressPage();
    CNumberField* AddField(QBoxLayout& row, Control id, unsigned label, unsigned sizeMode, QLabel* behind);
    void ShowPage(QWidget* control);

    CModelSize m_modelSize;
    QStackedLayout* m_pages;
    QPushButton *m_compute = nullptr, *m_stop = nullptr;
    QLabel *m_message = nullptr, *m_lowest, *m_ofFaces, *m_ofPoints;
    QProgressBar* m_progress = nullptr;
    CShareSlider* m_slider;
    QWidget* m_numbers;
    CNumberField *m_share, *m_faces, *m_points;
};
