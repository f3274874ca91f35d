#pragma once

#include "bitmapzor/dialogs/files/ColorControls.h"
#include "bitmapzor/viewer/editing/BitmapDlg.h"
#include "zortools/foundation/graphics/RGBColor.h"

#include <array>

enum ParamKind : unsigned {
    PARAM_DECIMAL = 0x1,
    PARAM_INTEGER = 0x2,
    PARAM_PERCENT = 0x100,
    PARAM_DEGREES = 0x200,
    PARAM_PIXELS = 0x400,
};

/// The parts of the dialog that are used. The second and further ones of a kind have the next bits.
enum ParamDlgParts : unsigned { PARTS_NO_PREVIEW = 0x1, PARTS_PARAM1 = 0x2, PARTS_CHECK1 = 0x20, PARTS_COLOR1 = 0x80 };

/// A ready-made dialog for up to four numbers ('PAR1' to 'PAR4' of the command's parameters), two check boxes ('CHK1',
/// 'CHK2') and two colours ('COL1', 'COL2'), with a preview. It shows those that were set up before it opens.
class C2DParamDlg : public CBitmapDlg {
    Q_OBJECT

public:
    /// The first of each kind; the others have the next numbers.
    enum Control : unsigned {
        kCheck = 7046,
        kColorText = 7049,
        kColorPicker = 7052,
        kColorButton = 7054,
        kEdit = 7060,
        kSlider = 7068,
        kTitle = 7072,
        kUnit = 7076,
        kPreview = 7080
    };

    using CBitmapDlg::CBitmapDlg;

    // Indices count from 1; the values are the defaults.
    void InitParamInfo(unsigned index, unsigned kind, double min, double max, double value, unsigned titleId,
                       int decimals = 1);
    void InitCheck(unsigned index, bool value, unsigned textId);
    void InitColor(unsigned index, COLORREF value, unsigned textId);
    void DisablePreviewControl() { m_parts |= PARTS_NO_PREVIEW; }
    /// Replaces all `ParamDlgParts`.
    void EnableControls(unsigned usedParts);
    using CBitmapDlg::EnableControls;

    void InitData(CCustomData& data) override;
    void SaveData(CCustomData& data) override;
    void ExchangeData() override;
    bool VerifyData(unsigned ctrlId, unsigned notifyCode) override;

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;
    void InitControls();
    /// The sign of the unit that a `ParamKind` names.
    static void UpdateValue(unsigned kind, CString& unit);

    // Here indices count from 0.
    void InitSlider(unsigned i);
    void InitParamData(unsigned i, const CCustomData& data);
    void SaveParamData(unsigned i, CCustomData& data) const;
    double GetSliderPos(unsigned i) const;
    void SetSliderPos(unsigned i);

private:
    static constexpr unsigned kParams = 4, kChecks = 2, kColors = 2;

    struct Parameter {
        unsigned kind = 0;
        int decimals = 1;
        double min = 0, max = 100, value = 1;
        unsigned titleId = 0;

        bool IsDecimal() const { return kind & PARAM_DECIMAL; }
        int ToSteps(double number) const;
    };
    struct Check {
        bool value = false;
        unsigned textId = 0;
    };
    struct ColorChoice {
        ColorControls controls;
        unsigned textId = 0;
    };

    bool Uses(ParamDlgParts first, unsigned i) const { return m_parts & first << i; }

    unsigned m_parts = 0;
    std::array<Parameter, kParams> m_params;
    std::array<Check, kChecks> m_checks;
    std::array<ColorChoice, kColors> m_colors = {
        {{{kColorButton, kColorPicker}}, {{kColorButton + 1, kColorPicker + 1}}}};
};
