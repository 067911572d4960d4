"""What Python makes of three keys and the texts behind them: SHA-256, then HMAC under each key."""
import hashlib
import hmac
import sys

keys, texts = sys.argv[1:4], [text.encode() for text in sys.argv[4:]]
print(*(hashlib.sha256(text).hexdigest() for text in texts))
for key in keys:
    print(*(hmac.new(key.encode(), text, 'sha256').hexdigest() for text in texts))
