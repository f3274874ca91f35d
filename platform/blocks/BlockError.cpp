/*
 * Turns the reason why a block file can't be read into a sentence for the user. The table pairs
 * the number behind each fault with an English and a French text; the text is looked up, the byte
 * position is put into it, and the result becomes the message of the exception. All this happens
 * when the exception is made, so `what()` merely returns the finished sentence.
 */
#include "platform/blocks/BlockError.h"

#include "platform/core/Numbers.h"
#include "platform/core/TextTable.h"

namespace {

// The numbers must keep step with `BlockFault`, which counts on from 14510: `BadIndex` is the
// fifth value, hence 14514. An enumerator put in the middle would shift all later faults to the
// wrong sentence.
constexpr TextEntry kTexts[] = {
    {14510, L"The file does not begin as its format demands", L"Le fichier ne commence pas comme son format l'exige"},
    {14511, L"The file ends too early", L"Le fichier se termine trop tôt"},
    {14512, L"A value is missing or unreadable before byte %s",
     L"Une valeur est absente ou illisible avant l'octet %s"},
    {14513, L"The count before byte %s does not fit the data",
     L"Le nombre annoncé avant l'octet %s ne correspond pas aux données"},
    {14514, L"A face before byte %s uses a point that does not exist",
     L"Une face avant l'octet %s utilise un point inexistant"},
    {14515, L"Objects are nested too deeply before byte %s",
     L"Les objets sont trop profondément imbriqués avant l'octet %s"},
    {14516, L"The packed data before byte %s is damaged", L"Les données compressées avant l'octet %s sont endommagées"},
    {14517, L"The file repeats its objects out of all proportion to its size",
     L"Le fichier répète ses objets sans rapport avec sa taille"},
    {14518, L"The binary form of this format can't be read; export the model as text",
     L"La forme binaire de ce format ne peut pas être lue ; exportez le modèle en texte"},
    {14519, L"Versions before 3.0 of this format can't be read",
     L"Les versions de ce format antérieures à 3.0 ne peuvent pas être lues"},
    {14520, L"These parts of the file were left out: %s", L"Ces parties du fichier ont été omises : %s"},
    {14521, L"The file unfolds to far more than its size accounts for",
     L"Une fois développé, le fichier est bien plus grand que sa taille ne le justifie"},
};
const CTextTable kTable(kTexts);

// The place is passed for every fault; a text without "%s" leaves it out.
CString DescribeFault(BlockFault fault, const CString& place) {
    CString text;
    text.Format(FindText(static_cast<unsigned>(fault)), place);
    return text;
}

}

// `std::runtime_error` holds narrow text, so the wide sentence is turned into UTF-8.
CBlockError::CBlockError(BlockFault fault, size_t position)
    : std::runtime_error(ToUtf8(DescribeFault(fault, FromUtf8(FormatNumber(position))))), m_fault(fault) {}
