"""Compound files."""
import os
import subprocess
import tempfile


def compound_file(streams):
    """The bytes of one. The streams are contents by names; "Storage/Stream" lies in a storage."""
    with tempfile.TemporaryDirectory() as folder:
        parts = os.path.join(folder, 'parts')
        for name, data in streams.items():
            path = os.path.join(parts, name)
            os.makedirs(os.path.dirname(path), exist_ok=True)
            with open(path, 'wb') as file:
                file.write(data)
        result = os.path.join(folder, 'result')
        subprocess.run(['gsf', 'createole', result, *(os.path.join(parts, name) for name in sorted(os.listdir(parts)))],
                       check=True, capture_output=True)
        with open(result, 'rb') as file:
            return file.read()
