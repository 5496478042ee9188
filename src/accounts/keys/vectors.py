"""Writes vectors.json: every stored and sent form, made without the app's own code.

Needs Python's `cryptography`. Fixed bytes stand where the app draws random ones, so a second run changes nothing.
"""
import base64, hashlib, json, pathlib, unicodedata
from cryptography.hazmat.primitives import hashes, serialization
from cryptography.hazmat.primitives.asymmetric import ec
from cryptography.hazmat.primitives.ciphers.aead import AESGCM
from cryptography.hazmat.primitives.kdf.hkdf import HKDF


def fixed(name, count):
    return hashlib.shake_256(name.encode()).digest(count)


def b64(data):
    return base64.b64encode(data).decode()


def b64url(number):
    return base64.urlsafe_b64encode(number.to_bytes(32, "big")).decode().rstrip("=")


def compact(record):
    return json.dumps(record, ensure_ascii=False, separators=(",", ":"))


def spki(key):
    return key.public_key().public_bytes(serialization.Encoding.DER, serialization.PublicFormat.SubjectPublicKeyInfo)


def key_pair(name):
    key = ec.derive_private_key(int.from_bytes(fixed(name, 31), "big"), ec.SECP256R1())
    point = key.public_key().public_numbers()
    jwk = {"kty": "EC", "crv": "P-256", "x": b64url(point.x), "y": b64url(point.y),
           "d": b64url(key.private_numbers().private_value), "ext": True, "key_ops": ["deriveKey", "deriveBits"]}
    return key, jwk


def derived(secret, salt, label, rounds=310_000):
    master = hashlib.pbkdf2_hmac("sha256", secret.encode(), salt, rounds)
    return HKDF(hashes.SHA256(), 32, None, label.encode()).derive(master)


def seal(key, name, data):
    iv = fixed(name + " iv", 12)
    return b64(iv), b64(AESGCM(key).encrypt(iv, data, None))


def sealed_v2(kek, name, jwk):
    iv, sealed = seal(kek, name, compact(jwk).encode())
    return compact({"v": 2, "i": iv, "c": sealed})


account, jwk = key_pair("account")
public = b64(spki(account))

# One password, as three keyboards write it: Arabic, Persian with a half-space, presentation forms.
typed = ["كتابي\u200cمن\u0661\u0662\u0663", "کتابیمن۱۲۳", "\ufed9تابیمن123"]
folded = "کتابیمن123"
assert unicodedata.normalize("NFKC", typed[2]) == "كتابیمن123"
salt = fixed("password salt", 16)

code, code_salt = "K7QF-2MXR-9ABD-HJ34", fixed("code salt", 16)
code_folded = code.replace("-", "")

old_password, old_salt = "رمزِ ۴۵۶ ي", fixed("old salt", 16)
old_key = hashlib.pbkdf2_hmac("sha256", old_password.encode(), old_salt, 250_000)
old_iv, old_sealed = seal(old_key, "old", compact(jwk).encode())

words = "سلام! قيمتِ ۲۵۰٬۰۰۰ تومان، كد ٤٥٦ 🙂\nLine two"
content_key = fixed("content key", 32)
body_iv, body = seal(content_key, "body", words.encode())
ephemeral, _ = key_pair("ephemeral")
wrap_iv, wrapped = seal(ephemeral.exchange(ec.ECDH(), account.public_key()), "wrap", content_key)

file, file_key = "پرونده".encode() + bytes(range(256)), fixed("file key", 32)
file_iv, cipher = seal(file_key, "file", file)

vectors = {
    "identity": {"jwk": jwk, "pub": public, "kid": b64(hashlib.sha256(public.encode()).digest())[:16]},
    "password": {"typed": typed, "folded": folded, "salt": b64(salt), "proof": b64(derived(folded, salt, "vesk-auth-v2")),
                 "sealed": sealed_v2(derived(folded, salt, "vesk-kek-v2"), "v2", jwk)},
    "code": {"typed": [code, "k7qf ۲mxr ٩abd hj۳٤"], "salt": b64(code_salt), "proof": b64(derived(code_folded, code_salt, "vesk-rc-auth-v2")),
             "sealed": sealed_v2(derived(code_folded, code_salt, "vesk-rc-kek-v2"), "rc", jwk)},
    "older": {"password": old_password, "sealed": compact({"s": b64(old_salt), "i": old_iv, "c": old_sealed})},
    "message": {"text": words, "body": compact({"iv": body_iv, "ct": body}),
                "payload": compact({"eph": b64(spki(ephemeral)), "iv": wrap_iv, "wk": wrapped})},
    "file": {"plain": b64(file), "cipher": cipher, "fk": b64(file_key), "fiv": file_iv},
}
pathlib.Path(__file__).with_name("vectors.json").write_text(json.dumps(vectors, ensure_ascii=False, indent=1) + "\n")
