/*
 * Checks a minisign signature with libsodium in two steps that use the same public key: first the
 * signature of the file's hash, then the one over that signature joined with the trusted comment.
 * The second ties the comment to the file, so that the comment of another release can't be put
 * beside it. A failure at either step gives an empty result.
 */
#include "zortools/shell/update/Signature.h"

#include <QByteArrayList>
#include <sodium.h>

#include <fstream>
#include <vector>

namespace {

constexpr int kHeadSize = 10; // of keys and signatures: two letters for the algorithm, and the number of the key

const unsigned char* Bytes(const char* bytes) { return reinterpret_cast<const unsigned char*>(bytes); }

std::optional<QByteArray> HashFile(const CString& path) {
    std::ifstream file(ToUtf8(path), std::ios::binary);
    QByteArray hash(crypto_generichash_BYTES_MAX, '\0');
    crypto_generichash_state state;
    crypto_generichash_init(&state, nullptr, 0, size_t(hash.size()));
    // The last block is usually short and makes the read fail, so the loop goes by the bytes it
    // got and not by the state of the stream.
    for (std::vector<char> block(1 << 16); file.read(block.data(), std::ssize(block)).gcount() > 0;)
        crypto_generichash_update(&state, Bytes(block.data()), size_t(file.gcount()));
    crypto_generichash_final(&state, reinterpret_cast<unsigned char*>(hash.data()), size_t(hash.size()));
    // Only a file read to its end has a valid hash; one that can't be opened, or fails midway,
    // never reaches the end.
    return file.eof() ? std::optional(hash) : std::nullopt;
}

bool IsSigned(const QByteArray& message, const QByteArray& signature, const QByteArray& key) {
    // libsodium reads fixed lengths, 64 bytes of signature and 32 of key, so shorter decoded data
    // must be stopped here.
    return signature.size() == crypto_sign_BYTES && key.size() == crypto_sign_PUBLICKEYBYTES &&
           crypto_sign_verify_detached(Bytes(signature.data()), Bytes(message.data()), size_t(message.size()),
                                       Bytes(key.data())) == 0;
}

}

std::optional<std::string> VerifySignature(const CString& path, const std::string& signature,
                                           const CString& publicKey) {
    // A free comment, the signature of the file's hash, the trusted comment, and the signature of these two.
    const QByteArrayList lines = QByteArray::fromStdString(signature).replace("\r\n", "\n").split('\n');
    const QByteArray label = "trusted comment: ";
    if (sodium_init() < 0 || lines.size() < 4 || !lines[2].startsWith(label)) return {};
    const QByteArray key = QByteArray::fromBase64(ToUtf8(publicKey).c_str()), ofFile = QByteArray::fromBase64(lines[1]);
    const QByteArray comment = lines[2].mid(label.size());
    // "ED" marks a signature made over the hash of the file. The older "Ed" kind signs the file
    // itself and is turned down.
    if (!key.startsWith("Ed") || !ofFile.startsWith("ED")) return {};

    const std::optional<QByteArray> hash = HashFile(path);
    if (!hash || !IsSigned(*hash, ofFile.mid(kHeadSize), key.mid(kHeadSize))) return {};
    if (!IsSigned(ofFile.mid(kHeadSize) + comment, QByteArray::fromBase64(lines[3]), key.mid(kHeadSize))) return {};
    return comment.toStdString();
}
