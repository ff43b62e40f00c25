import java.awt.Graphics;
import java.awt.Image;
import java.util.List;

import org.bluray.ui.event.HRcEvent;

// One button that plays all films.
public class SimplePlay extends Menu {
    private Image button;
    private int x;
    private int y;

    protected void load() throws Exception {
        button = readPicture("PlayButton");
        List place = readLines("position.txt");
        x = numberAt(place, 0);
        y = numberAt(place, 1);
    }

    protected void draw(Graphics g) {
        if (button != null)
            g.drawImage(button, x, y, null);
    }

    protected void press(int key) {
        if (key == HRcEvent.VK_ENTER)
            play(0, TO_THE_END);
    }
}
